import { useEffect, useEffectEvent, useState, type RefObject } from 'react'
import { hasCommandModifier, isComposingKeyEvent } from '#app/kit/interaction/keyEvents.ts'
import { focusWithoutRing } from '#chart/host/useChartStop.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { toQualifiedCode } from '#packages/core/instruments/toQualifiedCode.ts'
import { listen } from '#packages/core/lifetime/listen.ts'
import { releaseAll } from '#packages/core/lifetime/Owner.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { mayTypeOnChart } from '#state/shortcuts/shortcutDispatcher.ts'
import { selectChartSymbol } from '#state/workspace/symbols/openSymbol.ts'
import { searchCharacterOf } from './searchCharacterOf.ts'
import { useSymbolCandidates } from './useSymbolCandidates.ts'

const AUTO_CLOSE_MS = 3000
const CONTROLS = 'input, textarea, select, button, [contenteditable]'

/**
 * An empty query is the closed list. `highlight` is the key of the chosen candidate, which keeps it when the catalogue's
 * answer brings others; an empty one stands for the first. `isSubmitted` is an Enter that came before the whole list did.
 */
const CLOSED = { query: '', highlight: '', isSubmitted: false }

const log = createLogger('QuickSymbolSearch')

/**
 * Turns what is typed into a search for an instrument, for as long as its caller is mounted. The focus may be elsewhere
 * when a search begins, and moves to the chart then, so that the search has the other keys, too.
 */
export function useQuickSymbolSearch(chartIndex: number, rootRef: RefObject<HTMLElement | null>) {
  const [search, setSearch] = useState(CLOSED)
  const { query, isSubmitted } = search
  const { candidates, isLoading, hasFailed } = useSymbolCandidates(query)
  const highlightIndex = Math.max(
    0,
    candidates.findIndex((candidate) => toQualifiedCode(candidate) === search.highlight),
  )
  const highlighted = candidates[highlightIndex]
  // Whoever types fast and presses Enter hasn't seen the first rows. A chosen row or a second Enter means what is there.
  const isSettled = !isLoading || search.highlight !== '' || isSubmitted

  const close = () => setSearch(CLOSED)
  const type = (text: string) => setSearch({ ...CLOSED, query: text })
  const move = (step: number) => {
    const next = candidates[(highlightIndex + step + candidates.length) % candidates.length]
    if (next) setSearch({ ...search, highlight: toQualifiedCode(next) })
  }
  const handleSelect = (symbol: StockInfo) => {
    selectChartSymbol(symbol, { chartIndex }).catch((error: unknown) => log.warn('The instrument did not open', error))
    close()
    rootRef.current?.focus({ preventScroll: true })
  }
  const keysWhileOpen: Record<string, () => void> = {
    Backspace: () => type(query.slice(0, -1)),
    Escape: close,
    ArrowDown: () => move(1),
    ArrowUp: () => move(-1),
    Enter: () => (highlighted && isSettled ? handleSelect(highlighted) : setSearch({ ...search, isSubmitted: true })),
  }

  const handleKeyDown = useEffectEvent((event: KeyboardEvent, root: HTMLElement) => {
    if (event.defaultPrevented || hasCommandModifier(event) || isComposingKeyEvent(event)) return
    const character = searchCharacterOf(event, query !== '')
    const act = character
      ? mayTypeOnChart(event, root) && (() => type(query + character))
      : query && !isInControl(event) && keysWhileOpen[event.key]
    if (!act) return
    event.preventDefault()
    event.stopPropagation()
    if (document.activeElement !== root) focusWithoutRing(root)
    act()
  })
  useEffect(() => {
    const root = rootRef.current
    if (!root) return undefined
    if (document.activeElement === document.body) focusWithoutRing(root)
    return releaseAll(
      // The chart hears its own keys before anybody else, and all others once nobody has wanted them.
      ...[root, document].map((source) =>
        listen(source, 'keydown', (event: KeyboardEvent) => handleKeyDown(event, root)),
      ),
      listen(root, 'mousedown', (event: MouseEvent) => isInControl(event) || focusWithoutRing(root), { capture: true }),
      listen(
        root,
        'focusout',
        ({ relatedTarget }: FocusEvent) => root.contains(relatedTarget as Node | null) || setSearch(CLOSED),
      ),
      listen(root, 'blur', () => root.removeAttribute('data-quiet-focus')),
    )
  }, [rootRef])

  // The seconds for reading the list begin when it is complete, and again at each key. An early Enter needs none.
  const finish = useEffectEvent(() => (isSubmitted && highlighted ? handleSelect(highlighted) : close()))
  const waitMs = isSubmitted && highlighted ? 0 : AUTO_CLOSE_MS
  useEffect(() => {
    if (!search.query || isLoading) return undefined
    const timer = setTimeout(() => finish(), waitMs)
    return () => clearTimeout(timer)
  }, [search, isLoading, waitMs])

  return { query, candidates, highlightIndex, universeLoading: isLoading, hasFailed, handleSelect }
}

function isInControl({ target }: Event): boolean {
  return target instanceof Element && target.closest(CONTROLS) !== null
}
