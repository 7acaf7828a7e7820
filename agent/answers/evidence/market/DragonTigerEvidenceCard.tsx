/*
 * Shows a stock's appearances on the list in one table and the trading seats in a second one.
 * Appearances are cut first, and the cut list decides whether the return columns are drawn. Money
 * in both tables is converted from the one unit that the item carries. The seat table does not
 * depend on the appearances, so it can follow the text that says there were none.
 */
import { EvidenceTable } from '#agent/answers/evidence/cards/EvidenceTable.tsx'
import { formatPct, toned } from '#agent/answers/evidence/cards/evidenceNumbers.ts'
import { MarketEvidenceFrame } from '#agent/answers/evidence/cards/MarketEvidenceFrame.tsx'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import type { DragonTigerEvidence } from '#packages/core/agent/evidence/marketEvidence.ts'
import { amountText, netAmount } from './marketAmounts.ts'

const MOST_APPEARANCES = 10
const MOST_SEATS = 10
/**
 * These names are fields of an appearance and also the ends of translation keys, so a change here
 * must fit both.
 */
const RETURNS = ['returnT1', 'returnT3', 'returnT5'] as const

/** How often a stock was on the list of unusual trading, and who bought and sold it then. */
export function DragonTigerEvidenceCard({ turnId, item }: { turnId: string; item: DragonTigerEvidence }) {
  const { t } = useI18n()
  const text = (key: string) => t(`chartAgent.marketEvidence.dragonTiger.${key}`)
  const { windowFrom: from, windowTo: to, amountUnit } = item
  const appearances = item.appearances.slice(0, MOST_APPEARANCES)
  // Looks only at the rows that will be shown, so a return in the eleventh appearance does not add
  // columns. Only undefined counts as absent: a single defined value brings in all three columns.
  const hasReturns = appearances.some((appearance) => RETURNS.some((field) => appearance[field] !== undefined))
  // Header and rows both spread this list, which keeps them the same width: eight columns with
  // returns, five without.
  const returns = hasReturns ? RETURNS : []
  const number = (key: string) => ({ label: text(key), numeric: true })
  // The reason is cut by its class in the cell and given in full in the tooltip. A seat's trade
  // date is likewise found only in its tooltip. Any side other than buy is labelled as a sell.
  return (
    <MarketEvidenceFrame
      turnId={turnId}
      item={item}
      title={t('chartAgent.marketEvidence.dragonTiger.title', { from, to })}
    >
      {appearances.length === 0 ? (
        <p>{text('empty')}</p>
      ) : (
        <EvidenceTable
          columns={[
            { label: text('date') },
            { label: text('reason') },
            ...['pctChange', 'net', 'turnover'].map(number),
            ...returns.map((field) => ({ label: t(`chartAgent.marketData.dragon.${field}`), numeric: true })),
          ]}
          rows={appearances.map((appearance) => [
            <span key="date" className="evidence-date">
              {appearance.tradeDate}
            </span>,
            <Tooltip key="reason" content={appearance.reason}>
              <span className="evidence-cut">{appearance.reason}</span>
            </Tooltip>,
            toned(formatPct(appearance.pctChange, true), appearance.pctChange),
            netAmount(appearance.net, amountUnit),
            formatPct(appearance.turnoverRate),
            ...returns.map((field) => toned(formatPct(appearance[field], true), appearance[field])),
          ])}
        />
      )}
      {item.seats.length > 0 && (
        <EvidenceTable
          caption={text('seats')}
          columns={[{ label: text('seat') }, { label: text('side') }, ...['buy', 'sell', 'net'].map(number)]}
          rows={item.seats.slice(0, MOST_SEATS).map(({ name, side, buy, sell, net, isInstitution, tradeDate }) => [
            <Tooltip key="name" content={[name, tradeDate].filter(Boolean).join(' · ')}>
              <span>
                {name}
                {isInstitution && <small>{text('institution')}</small>}
              </span>
            </Tooltip>,
            text(side === 'buy' ? 'sideBuy' : 'sideSell'),
            amountText(buy, amountUnit),
            amountText(sell, amountUnit),
            netAmount(net, amountUnit),
          ])}
        />
      )}
    </MarketEvidenceFrame>
  )
}
