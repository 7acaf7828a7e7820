/*
 * Draws one board-flow evidence item as two tables in the shared market frame, inflow above
 * outflow. The card joins the board kind and the length of the window into a title, and lists the
 * trade dates if it has them. Both lists go through the same table component, which keeps them in
 * the order they arrive in and cuts each to its first ten rows.
 */
import { EvidenceTable } from '#agent/answers/evidence/cards/EvidenceTable.tsx'
import { MarketEvidenceFrame } from '#agent/answers/evidence/cards/MarketEvidenceFrame.tsx'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import type { BoardFlowEvidence } from '#packages/core/agent/evidence/marketEvidence.ts'
import { netAmount } from './marketAmounts.ts'

const MOST_BOARDS = 10

/** Into which boards money went, and out of which. */
export function BoardMoneyFlowEvidenceCard({ turnId, item }: { turnId: string; item: BoardFlowEvidence }) {
  const { t } = useI18n()
  const { boardKind, windowDays: days, tradeDates, topInflow, topOutflow } = item
  const title = [
    t(`chartAgent.marketEvidence.boardFlow.${boardKind}`),
    t('chartAgent.marketEvidence.boardFlow.window', { days, count: days }),
  ]
  return (
    <MarketEvidenceFrame turnId={turnId} item={item} title={title.join(' · ')}>
      {tradeDates.length > 0 && (
        <p>
          {t('chartAgent.marketEvidence.boardFlow.dates', {
            dates: tradeDates.join(t('chartAgent.common.listSeparator')),
          })}
        </p>
      )}
      <BoardFlowTable caption={t('chartAgent.marketEvidence.boardFlow.inflow')} rows={topInflow} />
      <BoardFlowTable caption={t('chartAgent.marketEvidence.boardFlow.outflow')} rows={topOutflow} />
    </MarketEvidenceFrame>
  )
}

/**
 * An empty list leaves out the whole table with its caption, so a card can show one direction
 * only. Amounts are passed on as yi yuan, so a netAmountYi of 1.5 means 150,000,000 yuan. The
 * board code appears only in the tooltip, and is skipped there when it is empty.
 */
export function BoardFlowTable({ caption, rows }: { caption: string; rows: BoardFlowEvidence['topInflow'] }) {
  const { t } = useI18n()
  if (rows.length === 0) return null
  return (
    <EvidenceTable
      caption={caption}
      columns={[
        { label: t('chartAgent.marketEvidence.boardFlow.board') },
        { label: t('chartAgent.marketEvidence.boardFlow.net'), numeric: true },
      ]}
      rows={rows.slice(0, MOST_BOARDS).map(({ name, code, netAmountYi }) => [
        <Tooltip key="name" content={[name, code].filter(Boolean).join(' ')}>
          <span>{name}</span>
        </Tooltip>,
        netAmount(netAmountYi, 'yi_yuan'),
      ])}
    />
  )
}
