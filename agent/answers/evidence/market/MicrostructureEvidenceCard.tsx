/*
 * Draws a snapshot of an instrument's market: the order book, the order flow and the latest
 * trades, each only if the item has it. The card hands each part to its own component, and all
 * three wrap their content in Section, which decides from the state whether figures may be seen.
 * Within the book and the trades, one number of decimals is worked out first and used for all
 * prices, so that they can be compared. Nothing is fetched or kept between renders; everything
 * comes from the item.
 */
import type { ReactNode } from 'react'
import { instrumentCodeOf } from '#agent/answers/answerInstrument.ts'
import { EMPTY_VALUE, formatAnswerNumber } from '#agent/answers/blocks/answerNumbers.ts'
import { AnswerMetricGridView } from '#agent/answers/blocks/figures/AnswerMetricGridView.tsx'
import { Curve } from '#agent/answers/evidence/cards/curves.tsx'
import { EvidenceTable } from '#agent/answers/evidence/cards/EvidenceTable.tsx'
import { commonPriceDecimals, formatPrice, signClass } from '#agent/answers/evidence/cards/evidenceNumbers.ts'
import { readingTimeText } from '#agent/answers/evidence/cards/evidenceTimes.ts'
import { MarketEvidenceFrame } from '#agent/answers/evidence/cards/MarketEvidenceFrame.tsx'
import { agentTimeZoneFor } from '#agent/asking/data/agentTimes.ts'
import { formatDate } from '#app/i18n/time/dateTexts.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Badge } from '#app/kit/button/Badge.tsx'
import type { KnownEvidence } from '#packages/core/agent/evidence/analysisEvidence.ts'
import {
  DEPTH_LEVELS,
  type DepthSection,
  type EvidenceTrade,
  type OrderFlowSection as OrderFlow,
  type SectionState,
  type TradesSection as Trades,
} from '#packages/core/agent/evidence/microstructureEvidence.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { withRealMinus } from '#packages/core/numbers/decimals.ts'

const SHOWN_TRADES = 10
/**
 * CvdCurve uses the height twice, for the height in pixels and for the drawing box, so the two
 * stay equal.
 */
const CVD_CURVE = { width: 100, height: 40, inset: 2 }

/** One moment of an order book, its latest trades, and the day's flow of orders. */
export function MicrostructureEvidenceCard({ turnId, item }: { turnId: string; item: KnownEvidence }) {
  const { t } = useI18n()
  // The check stands after the hook because React needs the same hooks to run on every render. It
  // also narrows the item to the kind that has the fields below.
  if (item.kind !== 'market_microstructure') return null
  const { instrumentId, depth, trades, orderflow, scopeNote, asOf } = item
  // The row of badges needs depth or trades; order flow has no badge, so alone it would leave the
  // row empty. A scope note of nothing but spaces is dropped, while the time of the snapshot is
  // shown in every case.
  return (
    <MarketEvidenceFrame
      turnId={turnId}
      item={item}
      title={[t('chartAgent.micro.title'), instrumentCodeOf(instrumentId)].join(' · ')}
    >
      {(depth || trades) && (
        <div className="evidence-badges">
          {depth && <Badge>{t(`chartAgent.micro.badge.${depth.levelsLabel}`)}</Badge>}
          {trades && (
            <Badge>{t(`chartAgent.micro.badge.${trades.granularity === 'snapshot_3s' ? 'snapshot3s' : 'tick'}`)}</Badge>
          )}
        </div>
      )}
      {depth && <DepthLadder depth={depth} />}
      {orderflow && <OrderFlowSection flow={orderflow} />}
      {trades && <TradesSection trades={trades} instrumentId={instrumentId} />}
      {scopeNote.trim() && <p>{scopeNote}</p>}
      <p>{t('chartAgent.micro.asOf', { time: readingTimeText(asOf) })}</p>
    </MarketEvidenceFrame>
  )
}

interface SectionProps {
  title: string
  suffix?: string
  state: SectionState
  children: ReactNode
}

/** Only a section that is ready, or stale, has figures. */
function Section({ title, suffix, state, children }: SectionProps) {
  const { t } = useI18n()
  // A ready section shows its title, suffix and figures. A stale one shows the same and names its
  // state as well. Any other state leaves just the title and the state. Callers build the children
  // before this test, so their formatting runs in every state and has to cope with empty lists.
  const isUsable = state === 'ready' || state === 'stale'
  return (
    <section aria-label={title}>
      <p>
        {[title, isUsable && suffix, state !== 'ready' && t(`chartAgent.micro.state.${state}`)]
          .filter(Boolean)
          .join(' · ')}
      </p>
      {isUsable && children}
    </section>
  )
}

export function DepthLadder({ depth }: { depth: DepthSection }) {
  const { t, locale } = useI18n()
  const text = (key: string, params?: Record<string, string | number>) => t(`chartAgent.micro.depth.${key}`, params)
  const { asks, bids, spread, spreadBps, imbalance } = depth
  // Taken from both sides together, and used for the spread too, so that asks, bids and spread
  // have equal precision.
  const decimals = commonPriceDecimals([...asks, ...bids].map(({ price }) => price))
  // Levels are numbered in the order they arrive in, before the asks are turned round for the
  // table. With three levels a side the rows read ask 3, 2, 1, then bid 1, 2, 3, so the two first
  // levels meet in the middle. Numbering after the reversal would call the outermost ask level 1.
  const rowsOf = (side: 'ask' | 'bid', levels: DepthSection['asks']) =>
    levels
      .slice(0, DEPTH_LEVELS)
      .map(({ price, volume }, index) => [
        text('level', { side: text(side), n: index + 1 }),
        { content: formatPrice(price, decimals), tone: side === 'ask' ? ('down' as const) : ('up' as const) },
        formatAnswerNumber(volume, { style: 'volume' }, locale),
      ])
  // A figure that is not finite leaves false behind, which the filter removes. Missing basis
  // points do not remove the spread; they show as the empty value. The imbalance is a fraction:
  // 0.125 is shown as +12.5%, and zero gets no plus.
  const notes = [
    isFiniteNumber(spread) &&
      text('spread', {
        spread: formatPrice(spread, decimals),
        bps: isFiniteNumber(spreadBps) ? spreadBps.toFixed(2) : EMPTY_VALUE,
      }),
    isFiniteNumber(imbalance) &&
      text('imbalance', { value: `${imbalance > 0 ? '+' : ''}${withRealMinus((imbalance * 100).toFixed(1))}%` }),
  ].filter(Boolean)
  return (
    <Section title={text('title')} state={depth.state}>
      <EvidenceTable
        columns={[
          { label: t('chartAgent.micro.trades.side'), isHeadHidden: true },
          { label: text('price'), numeric: true },
          { label: text('volume'), numeric: true },
        ]}
        rows={[...rowsOf('ask', asks).toReversed(), ...rowsOf('bid', bids)]}
      />
      {notes.length > 0 && <p>{notes.join(' · ')}</p>}
    </Section>
  )
}

export function OrderFlowSection({ flow }: { flow: OrderFlow }) {
  const { t, locale } = useI18n()
  const text = (key: string, params?: Record<string, string>) => t(`chartAgent.micro.flow.${key}`, params)
  // The average price has no precision of its own here, so it borrows that of the curve's prices.
  // Without any finite price, formatPrice is given no number of decimals.
  const prices = (flow.cvd ?? []).map(({ price }) => price).filter(isFiniteNumber)
  const volume = (value: number | null, signed = false) =>
    formatAnswerNumber(value, { style: 'volume', signed }, locale)
  // Kept in a variable because signClass takes both the raw value and the text the reader sees,
  // and that must be the very text in the cell.
  const netBuying = volume(flow.netBuyVolume, true)
  return (
    <Section title={text('title')} state={flow.state}>
      <AnswerMetricGridView
        items={[
          { label: text('activeBuy'), cell: { text: volume(flow.activeBuyVolume) } },
          { label: text('activeSell'), cell: { text: volume(flow.activeSellVolume) } },
          {
            label: text('netBuy'),
            cell: { text: netBuying, tone: signClass(flow.netBuyVolume, netBuying) },
          },
          {
            label: text('vwap'),
            cell: { text: formatPrice(flow.vwap, prices.length > 0 ? commonPriceDecimals(prices) : undefined) },
          },
        ]}
      />
      <CvdCurve points={flow.cvd ?? []} />
      {flow.coverageFrom && <p>{text('coverage', { time: readingTimeText(flow.coverageFrom) })}</p>}
    </Section>
  )
}

/** What buyers have set off more than sellers. */
export function CvdCurve({ points }: { points: NonNullable<OrderFlow['cvd']> }) {
  const { t } = useI18n()
  return (
    <Curve
      values={points.map(({ cvd }) => cvd)}
      label={t('chartAgent.micro.flow.cvd')}
      heightPx={CVD_CURVE.height}
      box={CVD_CURVE}
    />
  )
}

export function TradesSection({ trades, instrumentId }: { trades: Trades; instrumentId: string }) {
  const { t, locale } = useI18n()
  const text = (key: string, params?: Record<string, number>) => t(`chartAgent.micro.trades.${key}`, params)
  // The default covers an absent list of large trades, so the code below can spread it and read
  // its length.
  const { items, largeTrades = [], count, state } = trades
  // Uses all trades, including those outside the table, so that the table and the line of large
  // trades share their decimals.
  const decimals = commonPriceDecimals([...items, ...largeTrades].map(({ price }) => price))
  // Serves the table rows and the line of large trades alike. The clock follows the time zone of
  // the instrument. A side of 1 is a buy and -1 a sell; anything else is neutral.
  const textsOf = ({ timeMs, price, volume, side }: EvidenceTrade) => ({
    // Several trades share a minute.
    time: formatDate(timeMs, 'timeWithSeconds', { timeZone: agentTimeZoneFor(instrumentId) }),
    price: formatPrice(price, decimals),
    volume: formatAnswerNumber(volume, { style: 'volume' }, locale),
    side: text(side === 1 ? 'buy' : side === -1 ? 'sell' : 'neutral'),
  })
  // Takes the end of the list without reordering it: of 25 trades, the 16th to the 25th are shown.
  // The count in the heading comes from the evidence itself, so it can be larger than the number
  // of rows.
  return (
    <Section title={text('title')} suffix={text('count', { count })} state={state}>
      <EvidenceTable
        columns={[
          { label: text('time') },
          { label: text('price'), numeric: true },
          { label: text('volume'), numeric: true },
          { label: text('side') },
        ]}
        rows={items.slice(-SHOWN_TRADES).map((trade) => {
          const { time, price, volume, side } = textsOf(trade)
          // Neutral trades get no tone, in step with the label chosen in textsOf.
          const tone = trade.side === 1 ? 'up' : trade.side === -1 ? 'down' : undefined
          return [time, price, volume, { content: side, tone }]
        })}
      />
      {largeTrades.length > 0 && (
        <p>
          {text('large')} ·{' '}
          {largeTrades
            .map(textsOf)
            .map(({ time, price, volume, side }) => [time, price, '×', volume, side].join(' '))
            .join(' / ')}
        </p>
      )}
    </Section>
  )
}
