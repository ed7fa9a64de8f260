#pragma once

#include <optional>
#include <span>

#include "fonts/formats/cff/GFCFFCharset.h"
#include "fonts/formats/cff/GFCFFFont.h"
#include "fonts/formats/cff/GFReportCFF.h"
#include "fonts/formats/charstrings/GFCFFCharStringMachine.h"

// Runs the glyph programs of a CFF font, in Type 1 or Type 2; it takes the operators of both. It decodes numbers,
// computes, calls subroutines, blends multiple masters and runs the two parts of an accented character, but draws
// nothing: derived classes hear of every operator, with its operands on the stack and counted to be enough.
//
// The processor is its own report and passes all on to its target. An error ends the glyph.
class GFCFFCharStringProcessor : public GFReportCFF {
  public:
    static constexpr int32_t kNoFD = -1;  // the FD index in a font that has no FDArray

    // The font must outlive the processor.
    explicit GFCFFCharStringProcessor(const GFCFFFont& font);

    // One weight for each master.
    void SetWeightVector(const GArray<double>& weights) { weights_ = weights; }

    // Runs a glyph; derived classes see the runs of subroutines and components too. False after an error.
    virtual bool Run(const GFCFFIndex& index, int32_t item, int32_t fdIndex);
    // All glyphs, also after one has failed. Those without an FD index are reported and left out, and don't count.
    bool RunAll();
    bool RunAllInto(GFReport& report);

    void AddError(const GFMessage& message) override;
    void AddWarning(const GFMessage& message) override;

    // Parts of the font. What is wrong with them is reported, and the answer is null, false or -1.
    const GFCFFFont& GetFont() const { return font_; }
    GFCFFIndex* GetCharStrings();
    const GFCFFIndex* GetLocalSubrs(int32_t fdIndex);
    bool GetFDIndex(int32_t gid, int32_t& fdIndex);
    int32_t GetCharStringType(int32_t fdIndex);

  protected:
    enum class Component { None, Base, Accent };

    // Comes before the operator acts.
    virtual void OnOperator(uint16_t) {}
    // The operand that a Type 2 glyph may have before those of its first operator.
    virtual void OnWidth(double) {}
    virtual void OnOperand(double) {}

    // The runs that are under way.
    int32_t GetNestingLevel() const { return nestingLevel_; }
    GFCFFCharStringMachine& GetOperands() { return machine_; }
    // Only while a mask is heard of.
    const GBuffer& GetHintMask() const { return hintMask_; }
    // Whether the vstem that is heard of is only the operands before a mask.
    bool IsStemImplied() const { return isStemImplied_; }
    // The part of an accented character that is running.
    Component GetComponent() const { return component_; }

    // The glyphs that follow share kMaxFontCharStringSteps.
    void StartFontBudget();
    // For work that takes as long as so many operators.
    void SpendSteps(int32_t count) { steps_ += count; }
    // The only one; else reported, and null.
    GFCFFDict* GetTopDict();
    // The DICTs that speak for a glyph, in the order in which they are asked: that of its FD, or null, and the Top
    // DICT.
    bool FindDicts(int32_t fdIndex, const GFCFFDict* (&dicts)[2]);

  private:
    struct Rule;
    using Code = std::span<const uint8_t>;

    void BeginGlyph();
    // These take what they read off the front of the code.
    void Interpret(Code code, int32_t type, int32_t fdIndex);
    void ReadNumber(Code& code, int32_t type);
    void RunOperator(uint16_t op, Code& code, int32_t type, int32_t fdIndex);
    void ReadMask(uint16_t op, Code& code);

    static std::optional<Rule> FindRule(uint16_t op);
    bool HasOperands(uint16_t op, const Rule& rule) const;
    void TakeWidth(int32_t parity);
    void CallSubr(const GFCFFIndex* subrs, int32_t type, int32_t fdIndex);
    void CallOtherSubr();
    bool Blend(int32_t otherSubr, int32_t count);
    void EndGlyph(uint16_t op);
    void RunSeacComponent(Component component, int32_t character);
    int32_t GetSeacGID(int32_t character);

    void ReadFDSelect(GFReportCFF& report);
    void ReadFDRanges(const GBuffer& bytes, int32_t glyphCount, GFReportCFF& report);

    const GFCFFFont& font_;
    GArray<double> weights_;
    std::optional<GFCFFCharset> charset_;  // none in a font for CIDs
    GFReport charsetReport_;
    GArray<int32_t> fdSelect_;                // by GID
    std::optional<GFReport> fdSelectReport_;  // there once FDSelect was read
    int64_t steps_ = 0;
    int64_t fontStepLimit_ = INT64_MAX;

    // Of the glyph that is running.
    GFCFFCharStringMachine machine_;
    GBuffer hintMask_;
    int64_t stepLimit_ = 0;
    int32_t nestingLevel_ = 0;
    int32_t callDepth_ = 0;
    Component component_ = Component::None;
    bool isStopped_ = false;
    bool isEnded_ = false;
    bool isWidthSeen_ = false;
    bool isStemImplied_ = false;
};
