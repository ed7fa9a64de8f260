#include "model/content/processing/GOProcessingStrategy.h"

#include <gtest/gtest.h>

#include <functional>
#include <string>

#include "model/content/elements/GOMark.h"
#include "model/content/processing/GOProcessingStrategyDefault.h"
#include "model/document/GODocument.h"
#include "model/document/GOObjectFactory.h"
#include "model/document/GTestDocument.h"
#include "model/document/errors/GOExceptionHandler.h"
#include "visitors/GOVDefault.h"

namespace {

class PropertiesVisitor : public GOVDefault {
  public:
    GOProcessingStrategyDefault& GetProcessingStrategy() override { return strategy_; }
    GOExceptionHandler& GetExceptionHandler() override { return handler_; }
    void VisitProperties(GOPropertiesResource& properties) override {
        ++visits;
        if (onVisit) onVisit(properties);
    }

    int visits = 0;
    std::function<void(GOPropertiesResource&)> onVisit;

  private:
    GOProcessingStrategyDefault strategy_;
    GODefaultExHandler handler_;
};

class GOProcessingStrategyTest : public testing::Test {
  protected:
    GOPropertiesResource* GetList(const char* key) {
        return GOObjectFactory::Get()->GetPropertiesResource(document_->GetGADoc().GetCatalog().GetDict(GNameKey(key)));
    }

    GTestDocument document_{R"(
1 0 obj << /Type /Catalog /Old 2 0 R /New 3 0 R >> endobj
2 0 obj << /A 1 >> endobj
3 0 obj << /A 2 >> endobj
trailer << /Root 1 0 R >>)"};
};

TEST_F(GOProcessingStrategyTest, WantsWhatItIsTold) {
    GOProcessingStrategyDefault strategy;
    EXPECT_FALSE(strategy.WantsClass(GOType::All));
    strategy.AddWantedClasses(GOType::All);
    strategy.RemoveWantedClasses(GOType::Mark);
    EXPECT_TRUE(strategy.WantsClass(GOType::Path));
    EXPECT_FALSE(strategy.WantsClass(GOType::Mark));
    EXPECT_FALSE(strategy.WantsClass(GOType::None));
}

TEST_F(GOProcessingStrategyTest, ShowsAResourceOnceAndReplacesItWhereSelected) {
    const GSharedObject<GOPropertiesResource> oldList(GetList("Old")), newList(GetList("New"));
    GOMark first("P", oldList.Get(), GOMark::kPoint), second("P", oldList.Get(), GOMark::kPoint),
        third("P", oldList.Get(), GOMark::kPoint);
    second.Push(true);
    third.Push(true);

    PropertiesVisitor visitor;
    visitor.onVisit = [&](GOPropertiesResource& properties) {
        visitor.GetProcessingStrategy().RecordReplacement(properties, *newList, false);
    };
    for (GOMark* mark : {&first, &second, &third}) mark->Accept(visitor);
    EXPECT_EQ(visitor.visits, 1);
    EXPECT_EQ(first.GetPropertiesResource(), oldList.Get());
    EXPECT_EQ(second.GetPropertiesResource(), newList.Get());
    EXPECT_EQ(third.GetPropertiesResource(), newList.Get());
    EXPECT_FALSE(visitor.GetProcessingStrategy().HasReplacements());
    EXPECT_TRUE(visitor.GetProcessingStrategy().TakeReplacementApplied());
    EXPECT_FALSE(visitor.GetProcessingStrategy().TakeReplacementApplied());

    visitor.GetProcessingStrategy().ForgetResource(*oldList);
    first.Accept(visitor);
    EXPECT_EQ(visitor.visits, 2);
}

}  // namespace
