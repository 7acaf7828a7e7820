/*
 * Shows the dialog in which the rules for narrowing down the watched stocks are set. There is no
 * draft: each control writes straight to the review store, and the values shown are read back from
 * it, so closing the dialog neither saves nor discards anything. Most settings are preferences,
 * but the resonance timeframe belongs to the workflow and has its own setter. The market's signals
 * decide which groups of rules appear. Templates keep whole sets of rules under a name and are
 * applied through the same change function as a single field.
 */
import { X } from 'lucide-react'
import { useState, type ReactNode } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { DialogBody, DialogFooter } from '#app/kit/dialog/dialogParts.tsx'
import { TitledDialog } from '#app/kit/dialog/TitledDialog.tsx'
import { Segmented } from '#app/kit/form/choice/Segmented.tsx'
import { Switch } from '#app/kit/form/choice/Switch.tsx'
import { Input } from '#app/kit/form/field/Input.tsx'
import { NumberInput } from '#app/kit/form/field/NumberInput.tsx'
import { LabelledSelect } from '#features/holdings/LabelledSelect.tsx'
import { review, useReviewDay, useReviewWorkflow } from '#features/review/window/reviewDay.ts'
import { WholeDateInput } from '#features/review/window/WholeDateInput.tsx'
import { clamp } from '#packages/core/math/clamp.ts'
import {
  BOARD_SCOPES,
  CONVERGE_RANGES,
  DEFAULT_CONVERGE_RULES,
  DEFAULT_REVIEW_PREFERENCES,
  LIMIT_DIRECTIONS,
  MAX_TEMPLATE_NAME_LENGTH,
  type ConvergeRules,
} from '#packages/core/review/records/ReviewPreferences.ts'
import { reviewMarketProfile } from '#packages/core/review/reviewMarkets.ts'
import { RESONANCE_TIMEFRAMES, type ResonanceTimeframe } from '#packages/core/review/records/ReviewWorkflow.ts'
import { useReviewWorkspaceStore } from '#state/review/useReviewWorkspaceStore.ts'

/**
 * Names the rules that have a permitted range, so a field built from such a name can look up its
 * limits, value and default under one key.
 */
type RangeName = keyof typeof CONVERGE_RANGES

const SIGNAL_SWITCHES = ['limitUpEnabled', 'dragonEnabled', 'moneyflowEnabled'] as const
const MAXIMA = ['peMax', 'pbMax', 'turnoverRateMax', 'volumeRatioMax'] as const
/**
 * The pairs hold the lower bound before the upper one. The dialog flattens them, so the six fields
 * appear in this order with each minimum directly before its maximum.
 */
const RANGES: readonly (readonly [RangeName, RangeName])[] = [
  ['circMvMinYi', 'circMvMaxYi'],
  ['turnoverMin', 'turnoverMax'],
  ['pctChgMin', 'pctChgMax'],
]
/**
 * The select works with strings while the preference is a number, so the target is converted both
 * ways: 7 is shown as '7', and choosing '7' stores 7.
 */
const TARGETS = ['5', '6', '7', '8', '9', '10']

/** Everything is saved as it is entered, and counts at once. */
export function ConvergeRulesDialog({ onClose }: { onClose: () => void }) {
  const { t } = useI18n()
  const {
    convergeRules: rules,
    convergeTarget,
    resonanceDirection,
  } = useReviewWorkspaceStore((state) => state.preferences)
  const { watchResonanceTimeframe } = useReviewWorkflow()
  // 'dragon' stands in for the whole group of signal rules, and 'fundamental' for both the
  // fundamental maxima and the filter section below them. Hiding a group changes none of its
  // stored rules.
  const { convergeSignals } = reviewMarketProfile(useReviewDay().reviewMarket)
  // Markets other than the mainland's have neither these lists nor a table of all their stocks.
  const [hasLists, hasFigures] = [convergeSignals.includes('dragon'), convergeSignals.includes('fundamental')]
  // The patch is laid over the rules of the current render and the complete object is handed on,
  // so a single field leaves the others as they were. Two calls from the same render would both
  // start from the same rules, and the later would undo the earlier; changes that belong together
  // must go into one patch.
  const change = (patch: Partial<ConvergeRules>) =>
    review().updatePreferences({ convergeRules: { ...rules, ...patch } })
  const label = (name: string) => t(`reviewFlow.convergeSettings.${name}`)
  // Builds the number field for any ranged rule. Clearing it brings back the default of that rule
  // instead of storing null, so the onCommit of these fields never writes an empty value. It is
  // passed directly to map, which is fine because it ignores the index.
  const field = (name: RangeName) => (
    <ConvergeRuleField
      key={name}
      label={label(name)}
      value={rules[name]}
      min={CONVERGE_RANGES[name].min}
      max={CONVERGE_RANGES[name].max}
      onCommit={(value) => change({ [name]: value ?? DEFAULT_CONVERGE_RULES[name] })}
    />
  )
  // Restores the rules, target, direction and timeframe, and leaves the saved templates alone.
  function reset(): void {
    // These names hide the ones read from the store above, so the shorthand in the next call
    // passes the defaults and not the present values.
    const { convergeRules, convergeTarget, resonanceDirection } = DEFAULT_REVIEW_PREFERENCES
    review().updatePreferences({ convergeRules, convergeTarget, resonanceDirection })
    // The timeframe has no fixed default here: it returns to the user's preferred one. That lives
    // in the preferences while the chosen one lives in the workflow, hence the second write.
    setTimeframe(review().preferences.defaultTimeframe)
  }
  // The dialog is open for as long as it is mounted, so the parent closes it by no longer
  // rendering it. The two listing dates limit each other, and a date that is not set leaves the
  // other without a bound. The limit count is shown only when a limit direction other than 'any'
  // is chosen, and unlike the ranged fields it passes null on when cleared.
  return (
    <TitledDialog open size="md" onOpenChange={onClose} title={label('title')}>
      <DialogBody className="converge-rules">
        <fieldset>
          <LabelledSelect
            label={label('target')}
            options={TARGETS.map((value) => ({ value, label: value }))}
            value={String(convergeTarget)}
            onChange={(value) => review().updatePreferences({ convergeTarget: Number(value) })}
          />
          <LabelledSelect
            label={label('timeframe')}
            options={RESONANCE_TIMEFRAMES.map((value) => ({
              value,
              label: t(`reviewFlow.convergeSettings.tf.${value}`),
            }))}
            value={watchResonanceTimeframe}
            onChange={setTimeframe}
          />
          <Segmented
            fullWidth
            aria-label={label('direction')}
            options={(['long', 'short'] as const).map((value) => ({ value, label: label(value) }))}
            value={resonanceDirection}
            onChange={(value) => review().updatePreferences({ resonanceDirection: value })}
          />
        </fieldset>
        <Switch
          size="sm"
          label={label('ruleResonanceEnabled')}
          checked={rules.ruleResonanceEnabled}
          onChange={({ target }) => change({ ruleResonanceEnabled: target.checked })}
        />
        {hasLists && (
          <RuleGroup name="ruleSignalEnabled" rules={rules} onChange={change}>
            {SIGNAL_SWITCHES.map((name) => (
              <Switch
                key={name}
                size="sm"
                label={label(name)}
                checked={rules[name]}
                onChange={({ target }) => change({ [name]: target.checked })}
              />
            ))}
            {field('moneyflowThresholdWan')}
          </RuleGroup>
        )}
        {hasFigures && (
          <>
            <RuleGroup name="ruleFundamentalEnabled" rules={rules} onChange={change}>
              {MAXIMA.map(field)}
            </RuleGroup>
            <h3>{label('filter.title')}</h3>
            <fieldset>
              <LabelledSelect
                label={label('boardScope')}
                options={BOARD_SCOPES.map((value) => ({ value, label: label(`board.${value}`) }))}
                value={rules.boardScope}
                onChange={(boardScope) => change({ boardScope })}
              />
              <LabelledSelect
                label={label('limitDirection')}
                options={LIMIT_DIRECTIONS.map((value) => ({ value, label: label(`limit.${value}`) }))}
                value={rules.limitDirection}
                onChange={(limitDirection) => change({ limitDirection })}
              />
              {rules.limitDirection !== 'any' && (
                <ConvergeRuleField
                  label={label('limitAtLeast')}
                  value={rules.limitAtLeast}
                  min={1}
                  max={99}
                  onCommit={(limitAtLeast) => change({ limitAtLeast })}
                />
              )}
              <WholeDateInput
                isOptional
                label={label('listedAfter')}
                value={rules.listedAfter}
                max={rules.listedBefore || undefined}
                onCommit={(listedAfter) => change({ listedAfter })}
              />
              <WholeDateInput
                isOptional
                label={label('listedBefore')}
                value={rules.listedBefore}
                min={rules.listedAfter || undefined}
                onCommit={(listedBefore) => change({ listedBefore })}
              />
              {RANGES.flat().map(field)}
            </fieldset>
          </>
        )}
        <RuleTemplates onUse={change} />
      </DialogBody>
      <DialogFooter>
        <Button onClick={reset}>{label('reset')}</Button>
        <Button variant="primary" onClick={onClose}>
          {label('done')}
        </Button>
      </DialogFooter>
    </TitledDialog>
  )
}

/**
 * Replaces only this entry of the workflow and copies the rest, using the workflow that the store
 * hands to the callback.
 */
function setTimeframe(watchResonanceTimeframe: ResonanceTimeframe): void {
  review().updateWorkflow((workflow) => ({ ...workflow, watchResonanceTimeframe }))
}

interface RuleGroupProps {
  name: 'ruleSignalEnabled' | 'ruleFundamentalEnabled'
  rules: ConvergeRules
  onChange: (patch: Partial<ConvergeRules>) => void
  children: ReactNode
}

/** Rules that are switched off together. */
function RuleGroup({ name, rules, onChange, children }: RuleGroupProps) {
  // The switch stays outside the fieldset, or turning the group off would disable the very control
  // that turns it on again. The disabled fieldset blocks the fields inside it, but their values
  // are kept and reappear unchanged.
  const { t } = useI18n()
  return (
    <>
      <Switch
        size="sm"
        label={t(`reviewFlow.convergeSettings.${name}`)}
        checked={rules[name]}
        onChange={({ target }) => onChange({ [name]: target.checked })}
      />
      <fieldset disabled={!rules[name]}>{children}</fieldset>
    </>
  )
}

/**
 * Using a template hands over its complete rules, so every rule it contains replaces the present
 * one. Target, direction and timeframe are not part of it.
 */
function RuleTemplates({ onUse }: { onUse: (rules: ConvergeRules) => void }) {
  const { t } = useI18n()
  const templates = useReviewWorkspaceStore((state) => state.preferences.convergeRuleTemplates)
  const [name, setName] = useState('')
  const [isFull, setFull] = useState(false)
  function save(): void {
    // A missing id means that the template was not saved. The notice then appears at the field and
    // the typed name stays, so the user can delete a template and save again without retyping.
    const id = useReviewWorkspaceStore.getState().saveConvergeRuleTemplate(name)
    setFull(!id)
    if (id) setName('')
  }
  function remove(id: string): void {
    review().updatePreferences({ convergeRuleTemplates: templates.filter((template) => template.id !== id) })
    // Deleting one makes room, so the notice no longer holds.
    setFull(false)
  }
  return (
    <>
      <h3>{t('reviewFlow.convergeSettings.templates')}</h3>
      <div className="converge-rules__templates">
        {templates.map((template) => (
          <span key={template.id}>
            <Button size="xs" onClick={() => onUse(template.rules)}>
              {template.name}
            </Button>
            <IconButton
              size="xs"
              icon={<Icon icon={X} size="sm" />}
              aria-label={t('reviewFlow.convergeSettings.deleteTemplate', { name: template.name })}
              onClick={() => remove(template.id)}
            />
          </span>
        ))}
      </div>
      <form
        className="converge-rules__save"
        onSubmit={(event) => {
          // Without this the browser would submit the form itself and reload the page.
          event.preventDefault()
          // A name of nothing but spaces is ignored, in line with the disabled button. Any other
          // name goes to the store as typed, outer spaces included.
          if (name.trim()) save()
        }}
      >
        <Input
          size="sm"
          fullWidth
          maxLength={MAX_TEMPLATE_NAME_LENGTH}
          aria-label={t('reviewFlow.convergeSettings.templateName')}
          placeholder={t('reviewFlow.convergeSettings.templateName')}
          error={isFull && t('reviewFlow.convergeSettings.templatesFull')}
          value={name}
          onChange={({ target }) => setName(target.value)}
        />
        <Button size="sm" type="submit" disabled={!name.trim()}>
          {t('reviewFlow.convergeSettings.saveTemplate')}
        </Button>
      </form>
    </>
  )
}

interface ConvergeRuleFieldProps {
  label: string
  value: number | null
  min: number
  max: number
  /** Null means that the rule is unset. */
  onCommit: (value: number | null) => void
}

/**
 * Each typed number is forced into the range before it is committed: with limits of 1 and 99, 120
 * becomes 99 and 0 becomes 1. Null skips the clamp, and the caller decides whether it clears the
 * rule or brings back a default.
 */
export function ConvergeRuleField({ label, value, min, max, onCommit }: ConvergeRuleFieldProps) {
  return (
    <NumberInput
      size="sm"
      {...{ label, value, min, max }}
      onType={(number) => onCommit(number === null ? null : clamp(number, min, max))}
    />
  )
}
