/*
 * Shows a review change row by row and lets the user tick and correct the rows before they are
 * written. useReviewPlans joins the sources by the row's index: the operation from the payload,
 * the user's draft from the store and the plan worked out from both; results are matched by the
 * same index. While the action awaits confirmation, ReviewRows opens the drafts, and an edit goes
 * back to the store through onChange, from where it reaches the rows and the card's count alike.
 * Afterwards the drafts are ignored and the rows become plain text with their results.
 */
import { useEffect, type ReactNode } from 'react'
import { ManagedCard } from '#agent/actions/cards/ManagedCard.tsx'
import type { ActionCardProps, ActionDetailsProps, ActionView } from '#agent/actions/kinds/ActionKindSpec.ts'
import type { Translate } from '#app/i18n/i18n.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Badge } from '#app/kit/button/Badge.tsx'
import { Checkbox } from '#app/kit/form/choice/Checkbox.tsx'
import { DateInput, HALF_TYPED_DATE } from '#app/kit/form/field/DateInput.tsx'
import { Input } from '#app/kit/form/field/Input.tsx'
import { Select } from '#app/kit/form/field/Select.tsx'
import type { ActionItemResult } from '#packages/core/agent/actions/ActionReceipt.ts'
import {
  hasNumbers,
  HOLDING_NUMBERS,
  type HoldingNumber,
  type ReviewInstrument,
  type ReviewOp,
  type ReviewOpKind,
} from '#packages/core/agent/actions/ReviewChange.ts'
import type { ActionTurn } from '#packages/core/agent/actions/planTurn.ts'
import { planReviewOp, type ReviewOpDraft, type ReviewOpPlan } from './planReviewOp.ts'
import { reviewChangeKit, reviewSummary } from './reviewChange.ts'
import { changeReviewDraft, openReviewDrafts, useReviewDrafts } from './reviewDrafts.ts'
import './ReviewChangeCard.css'

/**
 * Shown even when the operation brings no value, so that the user can add one. The other fields
 * appear only if the operation has them.
 */
const ALWAYS_EDITED: readonly EditedField[] = ['quantity', 'avgCost']
const EDITED_FIELDS: readonly EditedField[] = [...HOLDING_NUMBERS, 'buyDate']
/** The rows themselves show what is missing. */
const SHOWN_BLOCKERS = ['symbol_ambiguous', 'symbol_unresolved']

type EditedField = HoldingNumber | 'buyDate'

export function ReviewChangeCard(props: ActionCardProps) {
  const { t } = useI18n()
  const { turn, busy, disabled } = props
  const { view, plans } = useReviewPlans(turn)
  if (!view.payload) return null
  // The same test as for the tick shown in a row. With three rows selected and one of them
  // blocked, the count is 2; at 0 the button is blocked.
  const count = plans.filter(({ selected, blocker }) => selected && !blocker).length
  return (
    <ManagedCard
      {...props}
      kind="review_change"
      ariaLabel={t('chartAgent.reviewChange.aria')}
      view={view}
      summary={reviewSummary(turn)}
      apply={t('chartAgent.reviewChange.apply', { count })}
      applyBlocked={count === 0 ? t('chartAgent.reviewChange.applyNone') : undefined}
      undoTitle={t('chartAgent.reviewChange.undoTitle')}
    >
      <p>{reviewSummary(turn)}</p>
      <ReviewRows turn={turn} disabled={busy || disabled} />
    </ManagedCard>
  )
}

/** Every row of the change, to be ticked and corrected before it is written. */
export function ReviewRows({ turn, disabled }: ActionDetailsProps) {
  const { view, drafts, plans } = useReviewPlans(turn)
  const { action } = turn
  const confirming = isConfirming(view)
  // The store is filled after rendering, so the first pass may still find no drafts and show the
  // rows as plain text. Nothing is opened for an action that no longer waits for confirmation.
  useEffect(() => {
    if (confirming) openReviewDrafts(action!)
  }, [confirming, action])
  if (!view.payload) return null
  return (
    <ul className="review-change">
      {view.payload.ops.map((op, index) => (
        <ReviewRow
          key={index}
          op={op}
          plan={plans[index]!}
          draft={drafts?.[index]}
          result={view.itemResults?.find((result) => result.index === index)}
          disabled={disabled}
          onChange={(change) => changeReviewDraft(action!, index, change)}
        />
      ))}
    </ul>
  )
}

/** What each row would write, as the user has changed it. */
function useReviewPlans(turn: ActionTurn) {
  const view = reviewChangeKit.inspect(turn)
  const opened = useReviewDrafts({ id: turn.action?.id ?? '' })
  // Drafts may still lie in the store after the confirmation, so they are dropped here. That one
  // undefined makes every row read-only and lets the plans follow the operations alone.
  const drafts = isConfirming(view) ? opened : undefined
  const plans = view.payload?.ops.map((op, index) => planReviewOp(op, drafts?.[index], isConfirming(view))) ?? []
  return { view, drafts, plans }
}

/**
 * Waiting for a confirmation isn't enough: while a recovery or a receipt is outstanding, the rows
 * must not be edited.
 */
function isConfirming({ needsConfirmation, recoveryRequired, receiptPending }: ActionView): boolean {
  return needsConfirmation && !recoveryRequired && !receiptPending
}

interface RowProps {
  op: ReviewOp
  plan: ReviewOpPlan
  /** Absent when the row can't be changed any more. */
  draft: ReviewOpDraft | undefined
  result: ActionItemResult | undefined
  disabled: boolean
  onChange: (change: Partial<ReviewOpDraft>) => void
}

function ReviewRow({ op, plan, draft, result, disabled, onChange }: RowProps) {
  const { t } = useI18n()
  const { blocker } = plan
  // The plan's instrument comes first, then the one that was written, then nothing. In the last
  // case `name` is undefined, and the subject falls back to unclearName unless the row has a step.
  const { name, displaySymbol } = plan.instrument ?? writtenInstrument(op, result) ?? {}
  const label = t(`chartAgent.reviewChange.op.${op.op}`)
  const subject = op.step ? t(`chartAgent.reviewChange.step.${op.step}`) : (name ?? unclearName(op, t))
  const candidates = op.resolution === 'ambiguous' ? op.candidates : undefined
  // The symbol is left out when it equals the name, so an instrument whose name and symbol are
  // both ABC doesn't read 'ABC ABC'.
  const details = [name !== displaySymbol && displaySymbol, plan.seen.accountName].filter(Boolean).join(' · ')
  const title = (
    <>
      {label} {subject} {details && <small>{details}</small>}{' '}
      {op.source === 'image' && <Badge>{t('chartAgent.reviewChange.fromImage')}</Badge>}
    </>
  )
  // These cases already show elsewhere in the row: an unsettled instrument in its title, a
  // half-typed date at its field. Another blocker needs the note below.
  const isShown = blocker && (SHOWN_BLOCKERS.includes(blocker) || draft?.buyDate === HALF_TYPED_DATE)
  const warning = draft && blocker && !isShown ? blocker : undefined
  // A blocker found before the writing goes first. Without one, a result that isn't 'applied'
  // gives its error code, and if it has no code there is no note.
  const failure = warning ?? (result && result.status !== 'applied' ? result.errorCode : undefined)
  return (
    <li>
      {draft ? (
        <Checkbox
          label={title}
          checked={draft.selected && !blocker}
          disabled={disabled || blocker !== undefined}
          onChange={({ target }) => onChange({ selected: target.checked })}
        />
      ) : (
        <span>{title}</span>
      )}
      <div className={draft && 'review-change__details'}>
        {draft && candidates && (
          <CandidateChoice candidates={candidates} draft={draft} disabled={disabled} onChange={onChange} />
        )}
        {draft && op.editable ? (
          <NumberFields op={op} draft={draft} disabled={disabled} onChange={onChange} />
        ) : (
          // What else the user has corrected is known to the review alone.
          hasNumbers(op) && <Note>{numbersText(result?.edited ? result : { ...plan, ...result }, t)}</Note>
        )}
        {draft && replacesTrades(plan) && (
          <Note>{t('chartAgent.reviewChange.replaces', { count: plan.seen.recordedTrades! })}</Note>
        )}
        {textsOf(op, t).map((text) => (
          <p key={text}>{text}</p>
        ))}
        {failure && <Note>{t(`chartAgent.reviewChange.code.${failure}`)}</Note>}
      </div>
    </li>
  )
}

interface EditorProps extends Pick<RowProps, 'disabled' | 'onChange'> {
  draft: ReviewOpDraft
}

function CandidateChoice({
  candidates,
  draft,
  disabled,
  onChange,
}: EditorProps & { candidates: readonly ReviewInstrument[] }) {
  const { t } = useI18n()
  const options = candidates.map(({ instrumentId, name, displaySymbol }) => {
    return { value: instrumentId, label: `${name} ${displaySymbol}` }
  })
  // The empty option stands for no choice. A draft without an instrumentId shows it, and picking
  // it again sends an empty text as the instrumentId.
  return (
    <Select
      size="sm"
      aria-label={t('chartAgent.reviewChange.candidate')}
      value={draft.instrumentId ?? ''}
      disabled={disabled}
      options={[{ value: '', label: t('chartAgent.reviewChange.candidateNone') }, ...options]}
      onChange={({ target }) => onChange({ instrumentId: target.value })}
    />
  )
}

function Note({ children }: { children: ReactNode }) {
  // An empty text gives no paragraph either, which spares callers of numbersText the check.
  return children ? <p className="action-card__note">{children}</p> : null
}

function NumberFields({ op, draft, disabled, onChange }: EditorProps & { op: ReviewOp }) {
  const { t } = useI18n()
  // A hint speaks of the figure that came with the operation, so it goes as soon as the draft
  // holds anything for the field, even an emptied input.
  const hintOf = (field: HoldingNumber) => {
    if (draft[field] !== undefined) return undefined
    if (op[field] === undefined) return t('chartAgent.reviewChange.notProvided')
    return op.numbers?.[field] && t('chartAgent.reviewChange.verify')
  }
  return (
    <div className="review-change__fields">
      {EDITED_FIELDS.filter((field) => ALWAYS_EDITED.includes(field) || op[field] !== undefined).map((field) => {
        // `??` keeps an emptied field empty: the draft's empty text wins over the operation's 12,
        // where `||` would bring the 12 back while the user is typing.
        const shared = {
          size: 'sm',
          fullWidth: true,
          label: t(`chartAgent.reviewChange.field.${field}`),
          value: draft[field] ?? String(op[field] ?? ''),
          disabled,
        } as const
        return field === 'buyDate' ? (
          <DateInput
            key={field}
            {...shared}
            error={draft.buyDate === HALF_TYPED_DATE ? t('common.dateIncomplete') : undefined}
            onType={(buyDate) => onChange({ buyDate })}
          />
        ) : (
          <Input
            key={field}
            {...shared}
            autoComplete="off"
            hint={hintOf(field)}
            inputMode="decimal"
            onChange={({ target }) => onChange({ [field]: target.value })}
          />
        )
      })}
    </div>
  )
}

/** What is written instead of trades that somebody has recorded one by one. */
function replacesTrades({ seen: { recordedTrades = 0 }, quantity, avgCost }: ReviewOpPlan): boolean {
  // Needs both recorded trades and a figure to write. With 4 trades and only a thesis to change it
  // is false, and a missing count means 0.
  return recordedTrades > 0 && (quantity !== undefined || avgCost !== undefined)
}

/**
 * Fields without a value are skipped, but a 0 is printed. The row passes an edited result alone;
 * otherwise it passes the plan's figures overlaid with those of the result.
 */
function numbersText(numbers: Partial<Record<HoldingNumber, number>>, t: Translate): string {
  return HOLDING_NUMBERS.flatMap((field) =>
    numbers[field] === undefined ? [] : `${t(`chartAgent.reviewChange.field.${field}`)} ${numbers[field]}`,
  ).join(' · ')
}

/** The instrument that the user has chosen. The choice itself is forgotten once the row is written. */
function writtenInstrument({ instrument, candidates }: ReviewOp, result: ActionItemResult | undefined) {
  // Without a result, or when its id matches no candidate, the operation's own instrument is used.
  return candidates?.find(({ instrumentId }) => instrumentId === result?.instrumentId) ?? instrument
}

/** Stands in for the name of an instrument that isn't settled. */
function unclearName({ query = '', resolution }: ReviewOp, t: Translate): string {
  return resolution ? t(`chartAgent.reviewChange.${resolution}`, { query }) : query
}

/** What the row writes beside its figures. A model may have filled in more than that. */
function textsOf(op: ReviewOp, t: Translate): string[] {
  const { note, stance, text, thesis } = op
  const battleText = (key: 'priceLevel' | 'condition' | 'reason') =>
    op[key] && t(`chartAgent.reviewChange.battle.${key}`, { text: op[key] })
  const battleTexts = () => [
    stance && t(`reviewFlow.recap.stance.${stance}`),
    battleText('priceLevel'),
    battleText('condition'),
    battleText('reason'),
  ]
  const thesisText = () => [thesis && `${t('chartAgent.reviewChange.field.thesis')} · ${thesis}`]
  // The entries are functions, so that only the texts of the row's own kind are built. A kind
  // without an entry gives an empty list, even if the operation carries a note or a thesis.
  const texts: Partial<Record<ReviewOpKind, () => (string | undefined)[]>> = {
    add_watch: () => [note],
    set_battle_item: battleTexts,
    set_battle_memo: () => [text],
    append_note: () => [text],
    add_holding: thesisText,
    update_holding: thesisText,
  }
  return texts[op.op]?.().filter((shown): shown is string => Boolean(shown)) ?? []
}
