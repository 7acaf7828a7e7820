/*
 * Presents a strategy backtest from top to bottom: engine and origin of the code, status and
 * errors, the grid of metrics, the equity curve, recent trades in a fold, and last the range of
 * bars, the settings and the notes. Warnings are split beforehand, because one that tells the
 * position size belongs in the line of settings, while the rest get paragraphs of their own. Most
 * parts depend on what the result contains, so a run without metrics or trades still gives a card
 * with its errors and assumptions.
 */
import { instrumentCodeOf } from '#agent/answers/answerInstrument.ts'
import { AnswerMetricGridView } from '#agent/answers/blocks/figures/AnswerMetricGridView.tsx'
import { Curve } from '#agent/answers/evidence/cards/curves.tsx'
import { EvidenceTable } from '#agent/answers/evidence/cards/EvidenceTable.tsx'
import {
  commonPriceDecimals,
  formatNumber,
  formatPct,
  formatPrice,
  signClass,
  toned,
  trimmedFixed,
} from '#agent/answers/evidence/cards/evidenceNumbers.ts'
import { readingTimeText } from '#agent/answers/evidence/cards/evidenceTimes.ts'
import { MarketEvidenceFrame } from '#agent/answers/evidence/cards/MarketEvidenceFrame.tsx'
import { FoldSection } from '#agent/answers/FoldSection.tsx'
import { barTimeText } from '#agent/answers/answerInstrument.ts'
import type { Translate } from '#app/i18n/i18n.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { useTimeframeLabel } from '#app/i18n/useTimeframeLabel.ts'
import { Badge } from '#app/kit/button/Badge.tsx'
import type { KnownEvidence } from '#packages/core/agent/evidence/analysisEvidence.ts'
import type { BacktestEvidence } from '#packages/core/agent/evidence/backtestEvidence.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { isSourceHash, PINE_ENGINE_SOURCE_HASH } from '#pine/engine/engineSourceHash.ts'
import { translateScriptMessage } from '#scripts/editor/translateScriptMessage.ts'
import { splitBacktestWarnings } from './splitBacktestWarnings.ts'

/**
 * Taken without null, so that the names in METRICS are checked against the real fields.
 */
type Metrics = NonNullable<BacktestEvidence['metrics']>

/**
 * The height is used twice, as the height on the screen and as that of the box in which the curve
 * is drawn, so the two stay equal.
 */
const EQUITY = { width: 300, height: 64, inset: 2 }

/** In their order. Those that gain or lose are coloured. */
const METRICS: { name: keyof Metrics; key: string; isChange?: boolean; decimals?: number }[] = [
  { name: 'totalReturnPct', key: 'totalReturn', isChange: true },
  { name: 'annualizedReturn', key: 'annualized', isChange: true },
  { name: 'maxDrawdownPct', key: 'maxDrawdown' },
  { name: 'winRate', key: 'winRate' },
  { name: 'profitFactor', key: 'profitFactor', decimals: 2 },
  { name: 'totalTrades', key: 'trades', decimals: 0 },
  { name: 'sharpeRatio', key: 'sharpe', decimals: 2 },
  { name: 'buyHoldReturnPct', key: 'buyHold', isChange: true },
]

/** The result of a strategy. Its figures come first, and what it assumes is always visible below them. */
export function BacktestEvidenceCard({ turnId, item }: { turnId: string; item: KnownEvidence }) {
  const { t } = useI18n()
  const timeframeLabel = useTimeframeLabel()
  // The registry hands over evidence of any known kind, and this check narrows the type for the
  // lines below. It has to come after the hooks, which React needs in the same order on each
  // render.
  if (item.kind !== 'strategy_backtest') return null
  const { instrumentId, interval, adjustment, status, engine, codeSource, metrics, errors = [] } = item
  const { equityCurve = [], recentTrades = [], dataRange, scopeNote, retrievedAt } = item
  // The position is a text for the line of settings, or undefined if no warning tells it. The
  // others are shown near the end of the card.
  const { position, others } = splitBacktestWarnings(item.warnings ?? [], t)
  const text = (key: string, params?: Record<string, string | number>) => t(`chartAgent.backtest.${key}`, params)
  // Entry and exit prices of all the listed trades share one number of decimals, so that they can
  // be compared down and across the table.
  const priceDecimals = commonPriceDecimals(
    recentTrades.flatMap(({ entryPrice, exitPrice }) => [entryPrice, exitPrice]),
  )
  const timeText = (timeMs: number) => barTimeText(timeMs, interval, instrumentId)
  // Warns only if both hashes have the form of a hash and differ. If either side has none, nothing
  // can be compared, and the badge stays away instead of reporting a difference that is not known.
  const isOtherEngine =
    isSourceHash(PINE_ENGINE_SOURCE_HASH) &&
    isSourceHash(engine.sourceSha256) &&
    engine.sourceSha256 !== PINE_ENGINE_SOURCE_HASH
  const title = [
    text('title', { interval: timeframeLabel(interval) }),
    instrumentCodeOf(instrumentId),
    t(`chartAgent.evidence.adjustment.${adjustment}`),
  ]
  // The status decides more than its own line: a failed run leaves out the settings, while any
  // status other than completed is spelled out above the errors.
  return (
    <MarketEvidenceFrame turnId={turnId} item={item} title={title.join(' · ')}>
      <div className="evidence-badges">
        <Badge>{text('engine', { version: engine.version })}</Badge>
        <Badge>
          {codeSource.kind === 'script'
            ? text('source.script', { name: codeSource.scriptName ?? '' })
            : text('source.draft')}
        </Badge>
        {isOtherEngine && <Badge tone="warning">{text('engineMismatch')}</Badge>}
      </div>
      {status !== 'completed' && <p>{text(`status.${status}`)}</p>}
      {errors.length > 0 && (
        <ul className="evidence__lines">
          {errors.map(({ line, message: original }, index) => {
            // The message is translated first and then put into the text with the line number. An
            // error that belongs to no line shows the message alone.
            const message = translateScriptMessage(original)
            return <li key={index}>{line === undefined ? message : text('errorLine', { line, message })}</li>
          })}
        </ul>
      )}
      {metrics && (
        <AnswerMetricGridView
          items={METRICS.map(({ name, key, isChange = false, decimals }) => {
            const value = metrics[name]
            // The test is for undefined because 0 is a real choice: totalTrades asks for 0
            // decimals and would be written as a percentage if 0 counted as missing. Metrics that
            // name no decimals are percentages, and isChange is passed on so that gains and losses
            // are formatted as changes.
            const figure = decimals === undefined ? formatPct(value, isChange) : formatNumber(value, decimals)
            return {
              label: text(`metric.${key}`),
              cell: { text: figure, tone: isChange ? signClass(value, figure) : undefined },
            }
          })}
        />
      )}
      <Curve
        values={equityCurve.map(({ equity }) => equity)}
        base={item.config.initialCapital}
        label={text('equity')}
        heightPx={EQUITY.height}
        box={EQUITY}
      />
      {recentTrades.length > 0 && (
        <FoldSection label={text('recent', { count: recentTrades.length })}>
          <EvidenceTable
            columns={['entry', 'exit', 'direction', 'pnl', 'pnlPct'].map((key) => ({
              label: text(`trade.${key}`),
              numeric: key.startsWith('pnl'),
            }))}
            rows={recentTrades.map((trade) => [
              `${timeText(trade.entryTimeMs)} ${formatPrice(trade.entryPrice, priceDecimals)}`,
              `${timeText(trade.exitTimeMs)} ${formatPrice(trade.exitPrice, priceDecimals)}`,
              text(`trade.${trade.direction}`),
              toned(formatNumber(trade.pnl), trade.pnl),
              toned(formatPct(trade.pnlPct, true), trade.pnlPct),
            ])}
          />
        </FoldSection>
      )}
      {dataRange.bars > 0 && (
        <p>
          {text('range', {
            bars: dataRange.bars,
            from: timeText(dataRange.firstBarMs),
            to: timeText(dataRange.lastBarMs),
          })}
        </p>
      )}
      {status !== 'failed' && <p>{configurationText(item, position, t)}</p>}
      <p>{[t('scriptingUi.rules.matchingSemantics'), t('scriptingUi.rules.noMarketLimits')].join(' · ')}</p>
      {others.map((warning, index) => (
        <p key={index}>{translateScriptMessage(warning)}</p>
      ))}
      {scopeNote.trim() && <p>{scopeNote}</p>}
      <p>{[text('disclaimer'), readingTimeText(retrievedAt)].join(' · ')}</p>
    </MarketEvidenceFrame>
  )
}

/**
 * Writes the assumptions of the run as one line: capital, commission, slippage and direction,
 * followed by the position size if it is known.
 */
function configurationText({ config }: BacktestEvidence, position: string | undefined, t: Translate): string {
  const { initialCapital, commissionPct, slippageTicks, tradeDirection, positionSizePct } = config
  // A position told by a warning goes before the percentage in the settings. If there is neither,
  // the size is undefined and drops out of the joined line together with its separator.
  const size =
    position ??
    (isFiniteNumber(positionSizePct)
      ? t('chartAgent.backtest.position.equity', { pct: trimmedFixed(positionSizePct, 2) })
      : undefined)
  // Commission is given 4 decimals, as small rates would otherwise lose their digits, and slippage
  // 0, as it is counted in ticks.
  const settings = t('chartAgent.backtest.config', {
    capital: formatNumber(initialCapital),
    commission: formatNumber(commissionPct, 4),
    slippage: formatNumber(slippageTicks, 0),
    direction: tradeDirectionLabel(tradeDirection, t),
  })
  return [settings, size].filter(Boolean).join(' · ')
}

/**
 * The direction becomes part of the text key, so a new direction in the evidence type needs a text
 * under the same name.
 */
export function tradeDirectionLabel(direction: BacktestEvidence['config']['tradeDirection'], t: Translate): string {
  return t(`chartAgent.backtest.direction.${direction}`)
}
