/*
 * Renders the query typed so far and the instruments that match it, or a line that says why there
 * are none. The state and the key handling live in `useQuickSymbolSearch`, which gets the chart's
 * index and root. This component adds the names, the written codes and the selection by click.
 */
import { Search } from 'lucide-react'
import type { RefObject } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Icon } from '#app/kit/button/Icon.tsx'
import { useInstrumentNames } from '#market-data/instruments/instrumentNames.ts'
import { writtenCodeText } from '#packages/core/instruments/coinVenues.ts'
import { toQualifiedCode } from '#packages/core/instruments/toQualifiedCode.ts'
import { useQuickSymbolSearch } from './useQuickSymbolSearch.ts'
import './QuickSymbolSearch.css'

interface QuickSymbolSearchProps {
  chartIndex: number
  /** The element that has the focus while the user types. */
  rootRef: RefObject<HTMLElement | null>
}

/** The list that opens when the user starts typing a code or a name's pinyin on a chart. */
export function QuickSymbolSearch({ chartIndex, rootRef }: QuickSymbolSearchProps) {
  const { t } = useI18n()
  const { nameOf } = useInstrumentNames()
  const search = useQuickSymbolSearch(chartIndex, rootRef)
  const { query, candidates, highlightIndex, universeLoading, hasFailed, handleSelect } = search
  // An empty query means that no search is open. The hooks above still run, so that the next key
  // can begin one.
  if (!query) return null
  // Matters only when there are no candidates. Loading comes first, and a failure comes before
  // `noMatch`, so a search that broke down is never reported as one without a match.
  const emptyReason = universeLoading ? 'searching' : hasFailed ? 'failed' : 'noMatch'
  // The options are keyed by qualified code, so the candidates must not hold one instrument twice.
  return (
    <div className="quick-search" aria-busy={universeLoading}>
      <div className="quick-search__query">
        <Icon icon={Search} />
        {query.toUpperCase()}
      </div>
      <div role="listbox" aria-label={t('chartUi.quickSearch.label')} aria-live="polite">
        {candidates.map((symbol, index) => (
          <div
            key={toQualifiedCode(symbol)}
            role="option"
            aria-selected={index === highlightIndex}
            onClick={() => handleSelect(symbol)}
          >
            <span>{nameOf(symbol)}</span>
            <span>{writtenCodeText(symbol)}</span>
          </div>
        ))}
      </div>
      {candidates.length === 0 && <p role="status">{t(`chartUi.quickSearch.${emptyReason}`)}</p>}
      {candidates.length === 0 && emptyReason === 'noMatch' && <p>{t('chartUi.quickSearch.invented')}</p>}
    </div>
  )
}
