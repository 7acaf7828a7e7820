/*
 * Draws one watched stock as a list row: a star, its name and source, the facts about it, its
 * score, its change and a button for the next stage. Everything shown comes in through the props,
 * and metrics, votes and quote may each be missing. Both the star and the stage button end in the
 * same move helper, which writes the new stage through setWatchStages. The row holds no state of
 * its own, so the new stage shows once the item arrives again from above.
 */
import { Star } from 'lucide-react'
import type { MouseEvent } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import type { Votes } from '#features/review/data/convergeFacts.ts'
import type { SettledQuote } from '#market-data/end-of-day/fetchSettledQuotes.ts'
import { useInstrumentNames } from '#market-data/instruments/instrumentNames.ts'
import { withRealMinus } from '#packages/core/numbers/decimals.ts'
import { upperText } from '#packages/core/records/trimmedText.ts'
import type { WatchItem } from '#packages/core/review/records/watchItems.ts'
import {
  formatSignedPercent,
  reviewToneClass,
  WATCH_SOURCE_LABEL_KEYS,
  watchItemToInstrument,
} from '#state/review/model/model.ts'
import { selectChartSymbol } from '#state/workspace/symbols/openSymbol.ts'
import type { ConvergeFilterResult, ConvergeMetrics } from './converge.ts'
import { WatchFacts } from './WatchFacts.tsx'
import { setWatchStages } from './watching.ts'

interface ConvergeItemRowProps {
  item: WatchItem
  metrics: ConvergeMetrics | undefined
  votes: Votes | undefined
  quote: SettledQuote | undefined
  result: ConvergeFilterResult
}

/**
 * The button at the end of the row walks through the stages in a circle: pool, kept, dropped and
 * back to pool. Each entry holds the stage that a click leads to, with the label for that step and
 * not for the present stage.
 */
const NEXT_STAGES = {
  pool: { stage: 'kept', labelKey: 'reviewFlow.convergeStage.keepBtn' },
  kept: { stage: 'dropped', labelKey: 'reviewFlow.convergeStage.drop' },
  dropped: { stage: 'pool', labelKey: 'reviewFlow.convergeStage.restore' },
} as const

/** The keyboard's place in the list stays where it is. */
const keepFocus = (event: MouseEvent) => event.preventDefault()

/** One watched stock with what speaks for and against it. */
export function ConvergeItemRow({ item, metrics, votes, quote, result }: ConvergeItemRowProps) {
  const { t } = useI18n()
  const { nameOf } = useInstrumentNames()
  const { symbol, stage, source } = item
  const stock = watchItemToInstrument(item)
  const name = nameOf(stock)
  const isKept = stage === 'kept'
  const next = NEXT_STAGES[stage]
  // setWatchStages takes a map for many stocks at once; here it gets a single entry, under the
  // symbol in upper case.
  const move = (to: WatchItem['stage']) => setWatchStages(new Map([[upperText(symbol), to]]))
  const change = quote?.changePercent
  const score = metrics?.score
  // The filter's verdict comes first, unless it is 'match', and then one text for each failed
  // fundamental. A stock outside the filter with two failed figures thus carries three warnings.
  const warnings = [
    ...(result === 'match' ? [] : [t(`reviewFlow.convergeSettings.filter.${result}`)]),
    ...(metrics?.fundamentalFails ?? []).map((fail) => t(`reviewFlow.convergeBadge.fail.${fail}`)),
  ]
  // The star offers a shortcut past the circle: it returns a kept stock to the pool and keeps any
  // other, a dropped one included. Votes are passed on only when there is a resonance score, as
  // spreading false or undefined adds no props. A missing score reads '--', while 0 reads '+0' and
  // 3 reads '+3'.
  return (
    <li className="converge-row" data-stage={stage}>
      <IconButton
        icon={<Icon icon={Star} fill={isKept ? 'currentColor' : 'none'} />}
        aria-pressed={isKept}
        aria-label={t(isKept ? 'reviewFlow.convergeStage.unkeep' : 'reviewFlow.convergeStage.keep', { name })}
        onMouseDown={keepFocus}
        onClick={() => move(isKept ? 'pool' : 'kept')}
      />
      <div className="converge-row__main">
        <button
          type="button"
          className="review-stock"
          title={t('reviewFlow.watchDock.viewOnChart', { name })}
          onClick={() => void selectChartSymbol(stock)}
        >
          {name}
        </button>
        <small>
          {symbol} · {t(WATCH_SOURCE_LABEL_KEYS[source])}
        </small>
        <WatchFacts
          {...(metrics?.resonanceScore != null && votes)}
          limitUp={metrics?.limitUp}
          onDragon={metrics?.onDragon}
          moneyflowWan={metrics?.moneyflowWan}
          warnings={warnings}
        />
      </div>
      <span className="converge-row__score" title={t('reviewFlow.stockStep.scoreTip')}>
        {score === undefined ? '--' : withRealMinus(`${score >= 0 ? '+' : ''}${score}`)}
      </span>
      <span className={`converge-row__change ${reviewToneClass(change)}`}>{formatSignedPercent(change)}</span>
      <Button size="xs" className="converge-row__action" onMouseDown={keepFocus} onClick={() => move(next.stage)}>
        {t(next.labelKey)}
      </Button>
    </li>
  )
}
