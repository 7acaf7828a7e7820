import { Search } from 'lucide-react'
import type { RefObject } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Icon } from '#app/kit/button/Icon.tsx'
import { toQualifiedCode } from '#packages/core/instruments/toQualifiedCode.ts'
import { useQuickSymbolSearch } from './useQuickSymbolSearch.ts'
import './QuickSymbolSearch.css'

interface QuickSymbolSearchProps {
  chartIndex: number
  /** The element that has the focus while the user types. */
  rootRef: RefObject<HTMLElement | null>
}

/** The list that opens when the user starts typing a code or a name's pinyin on a chart, or asks for it by a button. */
export function QuickSymbolSearch({ chartIndex, rootRef }: QuickSymbolSearchProps) {
  const { t } = useI18n()
  const { field, query, candidates, highlightIndex, universeLoading, handleSelect } = useQuickSymbolSearch(
    chartIndex,
    rootRef,
  )
  if (!query && !field) return null
  return (
    <div className="quick-search" aria-busy={universeLoading}>
      <div className="quick-search__query">
        <Icon icon={Search} />
        {field ? (
          <input
            autoFocus
            autoComplete="off"
            spellCheck={false}
            enterKeyHint="go"
            aria-label={t('chartUi.quickSearch.label')}
            placeholder={t('chartUi.quickSearch.placeholder')}
            value={query}
            onChange={(event) => field.type(event.target.value)}
            onKeyDown={field.onKeyDown}
            onBlur={field.onBlur}
          />
        ) : (
          query.toUpperCase()
        )}
      </div>
      <div
        role="listbox"
        aria-label={t('chartUi.quickSearch.label')}
        aria-live="polite"
        onMouseDown={(event) => event.preventDefault()}
      >
        {candidates.map((symbol, index) => (
          <div
            key={toQualifiedCode(symbol)}
            role="option"
            aria-selected={index === highlightIndex}
            onClick={() => handleSelect(symbol)}
          >
            <span>{symbol.name}</span>
            <span>{symbol.displaySymbol ?? toQualifiedCode(symbol)}</span>
          </div>
        ))}
      </div>
      {query !== '' && candidates.length === 0 && (
        <p role="status">{t(universeLoading ? 'chartUi.quickSearch.searching' : 'chartUi.quickSearch.noMatch')}</p>
      )}
    </div>
  )
}
