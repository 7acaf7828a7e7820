/*
 * Compares the search as the page performs it with a bare repetition of the same request. The
 * keywords run one after another in a single React root, because the timing is read from the
 * service's last request. Each keyword yields a pair of durations, and the reported value is the
 * median of their ratios.
 */
import { useLayoutEffect } from 'react'
import { createRoot } from 'react-dom/client'
import { speak } from '#app/i18n/speak.testing.ts'
import '#app/kit/theme/theme.testing.ts'
import { serveCatalogueInPage } from '#features/picker/catalogueInPage.testing.ts'
import { pickerSearchScopes } from '#features/picker/categories/categoryRules.ts'
import { defaultPickerCategories } from '#market-data/instruments/categories/pickerCategories.ts'
import { openWorkspace } from '#state/workspace/workspace.testing.ts'
import { median, reportFigure } from '#tools/testing/compareSpeed.ts'
import { PickerSearchResults } from './PickerSearch.tsx'
import { usePickerSearch } from './usePickerSearch.ts'

/** Each is new, so that none comes from the cache. They find from a dozen rows to some hundred. */
const KEYWORDS = '0 1 2 3 6 00 30 60 68 600 300 688 银行 软件 药业 指数 99 05 10 51'.split(' ')

await openWorkspace()
await speak('en')
const service = serveCatalogueInPage()
const scopes = pickerSearchScopes(defaultPickerCategories(), new Set())
const box = document.body.appendChild(document.createElement('div'))
// A fixed size keeps the layout work independent of the window.
box.style.cssText = 'display: flex; width: 800px; height: 520px'
const root = createRoot(box)

function Results({ keyword, onShown }: { keyword: string; onShown: () => void }) {
  const model = usePickerSearch({ keyword, scopes })
  const { loading } = model
  // A layout effect runs once the DOM is updated and before the paint, so `onShown` does not wait
  // for a frame.
  useLayoutEffect(() => {
    if (!loading) onShown()
  }, [loading, onShown])
  return <PickerSearchResults model={model} onUseKeyword={() => {}} />
}

const samples: { pageMs: number; bareMs: number }[] = []
for (const keyword of KEYWORDS) {
  await new Promise<void>((onShown) => root.render(<Results keyword={keyword} onShown={onShown} />))
  // The wait for the next frame is no work of the page's, so the measure ends with the layout.
  box.getBoundingClientRect()
  // Has to be read before the request is repeated, since the bare measure takes its start from the
  // same `service.last`.
  const pageMs = performance.now() - service.last.startedAt
  await service.repeatLast()
  samples.push({ pageMs, bareMs: performance.now() - service.last.startedAt })
}
root.unmount()

/**
 * These two medians only serve the text of the report. The value is formed per keyword: 8 ms
 * against 4 ms counts as 2.
 */
const [pageMs, bareMs] = [median(samples.map((one) => one.pageMs)), median(samples.map((one) => one.bareMs))]
reportFigure({
  name: `from the end of the debounce to laid-out results (${pageMs.toFixed(1)} ms against ${bareMs.toFixed(1)} ms)`,
  value: median(samples.map((one) => one.pageMs / one.bareMs)),
  goal: 4,
  unit: '×',
})
