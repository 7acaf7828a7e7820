/*
 * Shows a table of quotes with the state of the session, the source and the time of reading. The
 * card holds one piece of state, whether the list is expanded, and starts with the first six
 * quotes. Each quote goes to a row component that shows either prices or, across the same columns,
 * the reason there are none. Both components translate their labels from the same group of texts.
 */
import { useState } from 'react'
import {
  commonPriceDecimals,
  formatPct,
  formatPrice,
  signClass,
} from '#agent/answers/evidence/cards/evidenceNumbers.ts'
import { readingTimeText } from '#agent/answers/evidence/cards/evidenceTimes.ts'
import { MarketEvidenceFrame } from '#agent/answers/evidence/cards/MarketEvidenceFrame.tsx'
import { agentDisplayTimeZone } from '#agent/asking/data/agentTimes.ts'
import { evidenceSourceLabel } from '#agent/registry/answerSections.ts'
import { formatClockInZone } from '#app/i18n/time/zoneTexts.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { letKeysScroll } from '#app/kit/focus/letKeysScroll.ts'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import type { KnownEvidence } from '#packages/core/agent/evidence/analysisEvidence.ts'
import type { QuoteRow as QuoteRowData } from '#packages/core/agent/evidenceChecks.ts'
import '#agent/answers/blocks/openButton.css'

const SHOWN_QUOTES = 6

/** The prices of instruments at the moment of the answer. */
export function RealtimeQuoteEvidenceCard({ turnId, item }: { turnId: string; item: KnownEvidence }) {
  const { t } = useI18n()
  const [showsAll, setShowsAll] = useState(false)
  // Both hooks have to run before this return, or their order would change if the item's kind did.
  if (item.kind !== 'realtime_quote') return null
  const { quotes, sessionState, source, retrievedAt } = item
  // Nine quotes give 3, which is the count on the button; four give -2, and no button is drawn.
  // The number does not change on expanding, so the button stays and can fold the list again.
  const hidden = quotes.length - SHOWN_QUOTES
  const text = (key: string) => t(`chartAgent.marketData.quote.${key}`)
  // Rows are keyed by position, so an instrument that occurs twice causes no clash. The undefined
  // in data-minor makes React leave the attribute out; false would be written as text, and a
  // selector for the bare attribute would still match it.
  return (
    <MarketEvidenceFrame turnId={turnId} item={item} title={text('title')} aside={text(`session.${sessionState}`)}>
      <div className="evidence-table" ref={letKeysScroll}>
        <table>
          <thead>
            <tr>
              <th scope="col">{text('name')}</th>
              {['last', 'change', 'range', 'time'].map((key) => (
                <th key={key} scope="col" data-numeric data-minor={key === 'range' || undefined}>
                  {text(key)}
                </th>
              ))}
            </tr>
          </thead>
          <tbody>
            {(showsAll ? quotes : quotes.slice(0, SHOWN_QUOTES)).map((quote, index) => (
              <QuoteRow key={index} quote={quote} />
            ))}
          </tbody>
        </table>
      </div>
      {hidden > 0 && (
        <Button
          variant="ghost"
          size="xs"
          className="answer-open"
          aria-expanded={showsAll}
          onClick={() => setShowsAll(!showsAll)}
        >
          {showsAll ? t('chartAgent.answer.collapse') : t('chartAgent.answer.expandMore', { count: hidden })}
        </Button>
      )}
      <p>{text('notBar')}</p>
      <p>
        {t('chartAgent.marketEvidence.readAt', {
          source: evidenceSourceLabel(source),
          time: readingTimeText(retrievedAt),
        })}
      </p>
    </MarketEvidenceFrame>
  )
}

export function QuoteRow({ quote }: { quote: QuoteRowData }) {
  const { t } = useI18n()
  const { instrumentId, name, state, last, changePct, open, high, low, asOfMs } = quote
  // A stale quote still shows its prices, marked by a note in the time cell and its tooltip.
  const hasPrices = state === 'ready' || state === 'stale'
  // One precision for the whole row, so that the last price can be compared with open, high and
  // low. Other rows have their own, since instruments differ in price.
  const decimals = commonPriceDecimals([last, open, high, low])
  // Open, high and low, in that order. The text is used twice: in the column marked as minor and
  // in the tooltip of the last price, where it can still be read if that column is not displayed.
  const range = [open, high, low].map((price) => formatPrice(price, decimals)).join(' / ')
  const change = formatPct(changePct, true)
  const time = readingTimeText(asOfMs)
  // The colSpan of 4 has to equal the number of headers after the name: last, change, range and
  // time. A new column needs a cell in the first branch and a wider span in the second. The time
  // cell shows just the clock, with the fuller reading time in its tooltip.
  return (
    <tr data-state={state}>
      <th scope="row">
        <Tooltip content={instrumentId}>
          <span>{name || instrumentId}</span>
        </Tooltip>
      </th>
      {hasPrices ? (
        <>
          <td data-numeric>
            <Tooltip content={`${t('chartAgent.marketData.quote.range')}: ${range}`}>
              <span>{formatPrice(last, decimals)}</span>
            </Tooltip>
          </td>
          <td data-numeric data-tone={signClass(changePct, change)}>
            {change}
          </td>
          <td data-numeric data-minor>
            {range}
          </td>
          <td data-numeric className="evidence-quote-time">
            <Tooltip content={state === 'stale' ? `${time} · ${t('chartAgent.marketData.quote.staleNote')}` : time}>
              <span>
                {formatClockInZone(asOfMs, agentDisplayTimeZone())}
                {state === 'stale' && <small>{t('chartAgent.marketData.quote.staleNote')}</small>}
              </span>
            </Tooltip>
          </td>
        </>
      ) : (
        <td colSpan={4} data-numeric>
          {t(`chartAgent.marketData.quote.state.${state}`)}
        </td>
      )}
    </tr>
  )
}
