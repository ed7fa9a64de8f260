#pragma once

#include <cstdint>

#include "foundation/containers/GArray.h"
#include "foundation/memory/GRefCount.h"
#include "foundation/text/GString.h"
#include "pdf/objects/values/GADict.h"

class GODocument;
class GODPartTree;

// One part of a document that is divided into parts, such as one letter among those to many people. There is one for
// each dictionary; the object factory keeps it, and a node its children.
class GODPartNode : public GRefCount {
  public:
    // GOObjectFactory::GetDPartNode makes them.
    GODPartNode(const GADict& dict, int32_t level, const GString& levelName);
    ~GODPartNode();

    const GADict& GetDict() const { return dict_; }
    // Null at the top, and when the parent is gone or doesn't list this node.
    GSharedObject<GODPartNode> GetParent() const { return parent_; }
    int32_t GetLevel() const { return level_; }
    int32_t GetChildCount() const { return children_.GetCount(); }
    GSharedObject<GODPartNode> GetChild(int32_t index) const { return children_[index]; }
    // Null at the ends.
    GODPartNode* GetNext() const { return next_; }
    GODPartNode* GetPrev() const { return prev_; }

    // Empty for levels that the document doesn't name.
    const GString& GetLevelName() const { return levelName_; }

    // Metadata that others vouched for no longer holds once the document is changed: it becomes suspect.
    void DemoteManagedMetadata() const;

    void LoadChildren(const GODPartTree& tree);

  private:
    const GADict dict_;
    const int32_t level_;
    const GString levelName_;
    GODPartNode* parent_ = nullptr;
    GArray<GSharedObject<GODPartNode>> children_;
    GODPartNode* next_ = nullptr;
    GODPartNode* prev_ = nullptr;
};

// All parts of a document.
class GODPartTree : public GRefCount {
  public:
    // Throws GAExWrongObjectType when anything in the hierarchy is of the wrong type.
    explicit GODPartTree(const GODocument& document);

    // Null when the document has no parts.
    GSharedObject<GODPartNode> GetRootNode() const { return root_; }
    // Not set when the document isn't divided.
    const GADict& GetDict() const { return dict_; }
    GString GetLevelName(int32_t level) const;

  private:
    GADict dict_;
    GArray<GString> levelNames_;
    GSharedObject<GODPartNode> root_;
};

// Goes through a node and all below it, parents first; with a level's name, only through the nodes of that level.
template <class Node>
class GODPartNodeIterator {
  public:
    // The end.
    GODPartNodeIterator() = default;
    explicit GODPartNodeIterator(const GSharedObject<Node>& start, const GString& levelName = GString())
        : start_(start), levelName_(levelName), current_(start) {
        while (current_ && !IsWanted()) current_ = current_->GetChildCount() > 0 ? current_->GetChild(0) : nullptr;
    }

    const GSharedObject<Node>& operator*() const { return current_; }
    Node* operator->() const { return current_.Get(); }
    // Neither goes on from the end.
    GODPartNodeIterator& operator++() {
        do StepForward();
        while (current_ && !IsWanted());
        return *this;
    }
    GODPartNodeIterator& operator--() {
        do StepBack();
        while (current_ && !IsWanted());
        return *this;
    }
    bool operator==(const GODPartNodeIterator& other) const { return current_ == other.current_; }

  private:
    bool IsWanted() const { return levelName_.IsEmpty() || current_->GetLevelName() == levelName_; }

    void StepForward() {
        if (!current_) return;
        if (current_->GetChildCount() > 0) {
            current_ = current_->GetChild(0);
            return;
        }
        while (current_ && current_ != start_ && !current_->GetNext()) current_ = current_->GetParent();
        if (current_) current_ = current_ == start_ ? nullptr : current_->GetNext();
    }
    void StepBack() {
        if (!current_) return;
        if (current_ == start_) {
            current_ = nullptr;
        } else if (Node* node = current_->GetPrev()) {
            while (node->GetChildCount() > 0) node = node->GetChild(node->GetChildCount() - 1).Get();
            current_ = node;
        } else {
            current_ = current_->GetParent();
        }
    }

    GSharedObject<Node> start_;
    GString levelName_;
    GSharedObject<Node> current_;
};
