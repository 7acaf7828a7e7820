/*
 * Renders one target of the plan and reports what the user does with it through callbacks, without
 * writing to a store itself. The row passes its props on to the actions, while the editable line
 * gets only the target and the change callback. A read-only row replaces that line with a sentence
 * made from the same target. A past day goes further and also turns off asking the assistant and
 * opening the news.
 */
import { Eraser, X } from 'lucide-react'
import { AskAiButton } from '#agent/asking/entry/AskAiButton.tsx'
import { formatInstrumentPrice } from '#app/i18n/numbers/formatInstrumentPrice.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Icon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { ToggleChips } from '#app/kit/form/choice/Chips.tsx'
import { Input } from '#app/kit/form/field/Input.tsx'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import { RECAP_SCENE } from '#features/review/asking/askAboutReviewNames.ts'
import { WatchFacts } from '#features/review/stocks/WatchFacts.tsx'
import { useDraft } from '#features/review/window/useDraft.ts'
import { useBoardNames } from '#market-data/reference/boardNames.ts'
import { splitSuffix } from '#packages/core/markets/codes/splitSuffix.ts'
import { formatSignedPercent, reviewToneClass } from '#state/review/model/model.ts'
import { planLineText } from './planText.ts'
import { STANCES, type ReviewPlanTarget, type Stance } from './ReviewPlan.ts'

/**
 * Limits on what the two text fields take, in characters. The price is free text too, so it can
 * hold a range or a remark as well as a number.
 */
const MAX_PRICE_LENGTH = 80
const MAX_CONDITION_LENGTH = 200

/**
 * One edit carries just the field that changed, and the absent ones mean no change. A field that
 * was emptied is sent as an empty string, not left out.
 */
interface PlanPatch {
  stance?: Stance
  priceLevel?: string
  condition?: string
}

interface BattlePlanWatchRowProps {
  item: ReviewPlanTarget
  /** The plan is sealed, or of a past day. */
  isReadOnly: boolean
  /**
   * Narrower than isReadOnly: a plan completed today is read-only but not past, so its news can
   * still be opened and the assistant still asked.
   */
  isPast: boolean
  onAskAgent: () => void
  onJumpToChart: () => void
  /**
   * Without it the news title is shown as plain text.
   */
  onOpenNews?: (id: string) => void
  onPlanChange: (patch: PlanPatch) => void
  /**
   * Takes the stock out of the plan, whereas onClearPlan below keeps the stock and empties what
   * was planned for it.
   */
  onRemoveFromPlan: () => void
  onClearPlan: () => void
}

/** A stock of the plan in three lines: what it is, why it is here, and what to do with it. */
export function BattlePlanWatchRow(props: BattlePlanWatchRowProps) {
  const { item, isReadOnly, isPast } = props
  const { t } = useI18n()
  const boardNameOf = useBoardNames()
  // The hits may be absent, and the empty default keeps the destructuring of the first one from
  // failing.
  const { name, symbol, source, lastPrice, lastPct, newsHits = [], newsHitCount } = item
  const viewLabel = t('reviewFlow.recap.viewOnChart', { name })
  // The market part of the symbol, which the price formatter takes along with the whole symbol.
  const market = splitSuffix(symbol).suffix
  // Undefined when there are no hits, and then no news is shown. Only this title appears; the rest
  // are counted from newsHitCount, so 3 hits give a moreCount of 2.
  const [firstHit] = newsHits
  // Used only in a read-only row, where an empty text leaves out the paragraph.
  const line = planLineText(item, t)
  return (
    <li className="plan-row">
      <div className="plan-row__head">
        <button
          type="button"
          className="review-stock"
          title={viewLabel}
          aria-label={viewLabel}
          onClick={props.onJumpToChart}
        >
          {name}
        </button>
        <small>
          {symbol} · {boardNameOf(source)}
        </small>
        <PlanRowActions {...props} />
        {lastPrice !== undefined && (
          <span className="plan-row__price">{formatInstrumentPrice(lastPrice, market, symbol)}</span>
        )}
        {lastPct !== undefined && (
          <span className={`plan-row__change ${reviewToneClass(lastPct)}`}>{formatSignedPercent(lastPct)}</span>
        )}
      </div>
      <WatchFacts
        longVotes={item.resonanceLong}
        shortVotes={item.resonanceShort}
        neutralVotes={item.resonanceNeutral}
        limitUp={item.limitUp}
        onDragon={item.onDragon}
        moneyflowWan={item.moneyflowWan}
      >
        {item.promoted && <span>{t('reviewFlow.recap.promoted')}</span>}
        {firstHit && (
          <NewsHit
            title={firstHit.title}
            moreCount={newsHitCount - 1}
            onOpen={isPast || !props.onOpenNews ? undefined : () => props.onOpenNews!(firstHit.id)}
          />
        )}
        {item.note && <span>{item.note}</span>}
      </WatchFacts>
      {isReadOnly ? (
        line && <p className="plan-row__sealed">{line}</p>
      ) : (
        <PlanLine item={item} onChange={props.onPlanChange} />
      )}
    </li>
  )
}

/**
 * The assistant's button stays in place on a past day, but disabled and with a note in its target.
 * The other two are left out of a read-only row altogether.
 */
function PlanRowActions(props: BattlePlanWatchRowProps) {
  const { item, isReadOnly, isPast } = props
  const { t } = useI18n()
  const { name } = item
  // An unset stance doesn't count, although the chips show 'observe' as pressed for it. So an
  // untouched row offers nothing to clear, while a stored 'observe' does, being a non-empty value.
  // Empty texts don't count either.
  const hasPlan = Boolean(item.stance || item.priceLevel || item.condition)
  // The labels come out in the order of the keys, so the names on the left must keep that order.
  const [clearLabel, removeLabel] = ['clearPlan', 'removeFromPlan'].map((key) => t(`reviewFlow.recap.${key}`, { name }))
  return (
    <span className="plan-row__actions">
      <AskAiButton
        scene={RECAP_SCENE}
        target={isPast ? `${name} · ${t('reviewFlow.aiAsk.historical')}` : name}
        disabled={isPast}
        onAsk={props.onAskAgent}
      />
      {!isReadOnly && hasPlan && (
        <Tooltip content={clearLabel}>
          <IconButton
            size="xs"
            icon={<Icon icon={Eraser} size="sm" />}
            aria-label={clearLabel!}
            onClick={props.onClearPlan}
          />
        </Tooltip>
      )}
      {!isReadOnly && (
        <Tooltip content={removeLabel}>
          <IconButton
            size="xs"
            icon={<Icon icon={X} size="sm" />}
            aria-label={removeLabel!}
            onClick={props.onRemoveFromPlan}
          />
        </Tooltip>
      )}
    </span>
  )
}

/**
 * The stance is reported at once on a click, while the two texts pass through drafts. No chip can
 * be switched off: clicking the pressed one sends the same stance again.
 */
function PlanLine({ item, onChange }: { item: ReviewPlanTarget; onChange: (patch: PlanPatch) => void }) {
  const { t } = useI18n()
  // Each draft reports its own field, so saving the price can't overwrite a condition that is
  // still being typed.
  const price = useDraft(item.priceLevel ?? '', (priceLevel) => onChange({ priceLevel }))
  const condition = useDraft(item.condition ?? '', (text) => onChange({ condition: text }))
  return (
    <div className="plan-row__line">
      <ToggleChips
        size="sm"
        className="plan-row__stances"
        aria-label={`${t('reviewFlow.recap.planLineLabel')} · ${item.name}`}
        options={STANCES.map((value) => ({
          value,
          label: <span data-stance={value}>{t(`reviewFlow.recap.stance.${value}`)}</span>,
        }))}
        pressed={[item.stance ?? 'observe']}
        onToggle={(stance) => onChange({ stance })}
      />
      <Input
        size="sm"
        className="plan-row__level"
        maxLength={MAX_PRICE_LENGTH}
        placeholder={t('reviewFlow.recap.planPricePlaceholder')}
        aria-label={`${t('reviewFlow.recap.planPricePlaceholder')} · ${item.name}`}
        {...price}
      />
      <Input
        size="sm"
        fullWidth
        maxLength={MAX_CONDITION_LENGTH}
        placeholder={t('reviewFlow.recap.planConditionPlaceholder')}
        aria-label={`${t('reviewFlow.recap.planConditionPlaceholder')} · ${item.name}`}
        {...condition}
      />
    </div>
  )
}

interface NewsHitProps {
  title: string
  moreCount: number
  /**
   * Must be given even when it is undefined, so the caller has to decide whether the news can be
   * opened.
   */
  onOpen: (() => void) | undefined
}

function NewsHit({ title, moreCount, onOpen }: NewsHitProps) {
  const { t } = useI18n()
  // With a moreCount of 2 the text is the title followed by +2. At 0 or below the title stands
  // alone.
  const text = moreCount > 0 ? `${title} +${moreCount}` : title
  // What can't be opened is a plain span, so the keyboard doesn't stop at a button that does
  // nothing.
  if (!onOpen) return <span title={title}>{text}</span>
  const label = t('reviewFlow.recap.newsHitOpen')
  return (
    <button type="button" className="plan-row__news" title={label} aria-label={`${label} · ${title}`} onClick={onOpen}>
      {text}
    </button>
  )
}
