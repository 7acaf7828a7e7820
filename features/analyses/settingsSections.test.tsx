/*
 * Runs the settings cards and layers of the chart analyses in a real browser and checks what a
 * user reads and what the settings become. A test first fills the stores, then renders a
 * component, mostly through renderOver, which puts a stub chart around it, and then clicks, types
 * or hovers and reads the page or the stores again. The stores are module-level and outlive a
 * render, so the order of seeding and rendering counts, and a test that changes the workspace
 * settings begins by awaiting openWorkspace. Text is compared in English, which is why speak('en')
 * comes before the render wherever words are read. React commits a store change a little later, so
 * such steps wait with poll or expect.element, or force the commit with flushSync.
 */
import { useState, type ReactNode } from 'react'
import { flushSync } from 'react-dom'
import { expect, onTestFinished, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { createStore } from 'zustand'
import { getAskAiMenuState } from '#agent/asking/entry/askAi.ts'
import { speak } from '#app/i18n/speak.testing.ts'
import { findMiswiredControls } from '#app/kit/form/findMiswiredControls.testing.ts'
import { NARROW_WINDOW } from '#app/platform/device/viewportLayout.ts'
import type { ChartController } from '#chart/engine/ChartController.ts'
import { HostedChartContext, type HostedChart } from '#chart/host/HostedChart.ts'
import { createIndicatorInstance } from '#chart/indicators/catalogue/createIndicatorInstance.ts'
import { unpackVolumeProfileParams } from '#chart/indicators/catalogue/volumeProfilePacking.ts'
import type {
  ChanLunDivergence,
  ChanLunEvidence,
  ChanLunRuntimeInfo,
  ChanLunSignal,
} from '#packages/core/analysis/chanlun/ChanLunSignal.ts'
import type { DivergenceRecord } from '#packages/core/analysis/divergence.ts'
import { EMPTY_RESONANCE_SNAPSHOT, type ResonanceSnapshot } from '#packages/core/analysis/resonance.ts'
import type { CandleSignal, PatternStructure } from '#packages/core/analysis/patterns.ts'
import type { WyckoffStructure } from '#packages/core/analysis/wyckoff.ts'
import { listen } from '#packages/core/lifetime/listen.ts'
import { DAY_MS } from '#packages/core/markets/zones/days.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { postDataKlineJson } from '#services/data/dataKlineClient.ts'
import { DivergencePanelStore } from '#state/analyses/DivergencePanelStore.ts'
import { PatternRecognitionStore, WyckoffStructureStore } from '#state/analyses/recognitionStores.ts'
import { ResonancePanelStore } from '#state/analyses/ResonancePanelStore.ts'
import { undoAppHistory, useAppHistoryStore } from '#state/workspace/appHistory.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { chartIndexOf } from '#state/workspace/sessions/ChartSession.ts'
import { useMousePositionStore } from '#state/workspace/useMousePositionStore.ts'
import { openWorkspace, workspace } from '#state/workspace/workspace.testing.ts'
import { useIndicatorScreens, openIndicatorPicker } from '#features/indicators/indicatorScreens.ts'
import { closeAnalysisSettings, openAnalysisSettings, toggleAnalysis, useOpenAnalysis } from './analysisScreens.ts'
import { ChanLunExplainHost } from './chanlun/ChanLunExplainPanel.tsx'
import { ChanLunSettingsSection } from './chanlun/ChanLunSettingsSection.tsx'
import { DivergenceSettingsSection } from './divergence/DivergenceSettingsSection.tsx'
import { DowTheoryLayer } from './dow/DowTheoryLayer.tsx'
import { DowTheorySettingsSection } from './dow/DowTheorySettingsSection.tsx'
import { PatternSettingsSection } from './patterns/PatternSettingsSection.tsx'
import { MultiTimeframeLights } from './resonance/MultiTimeframeLights.tsx'
import { ResonanceLayer } from './resonance/ResonanceLayer.tsx'
import { ResonanceSettingsSection } from './resonance/ResonanceSettingsSection.tsx'
import { SettingsNumberRow } from './sheet/SettingsNumberRow.tsx'
import { SmcSettingsSection } from './smc/SmcSettingsSection.tsx'
import { VolumeProfileSettingsSection } from './volume-profile/VolumeProfileSettingsSection.tsx'
import { WyckoffSettingsSection } from './wyckoff/WyckoffSettingsSection.tsx'

// With spy, the module keeps its own exports but wraps them, so the test of the timeframe lights
// can give postDataKlineJson an answer through vi.mocked, without a request going out.
vi.mock('#services/data/dataKlineClient.ts', { spy: true })
// The lamp shows the votes that a test gives it.
vi.mock('#chart/host/analyses/useResonanceMarks.ts', () => ({ useResonanceMarks() {} }))
// An empty hook here lets the layer of Dow theory mount over the stub chart, which has no more
// methods than renderOver gives it.
vi.mock('#chart/host/analyses/useDowReferenceIndex.ts', () => ({ useDowReferenceIndex() {} }))

/** What the cards read of the first chart, to write prices and times as its axes do. */
const CHART = {
  priceDecimals: 2,
  currentMarket: 'SH',
  currentSymbolCode: '600519',
  currentTimeframe: '1d',
  viewport: { getMarketTimezone: () => 'Asia/Shanghai' },
  renderers: {},
}
/**
 * Midnight in Shanghai is still 16:00 of the day before in UTC. A card that formats with the zone
 * of CHART writes 2026-03-02, while one that formats in UTC would write 2026-03-01, so the
 * expected dates also prove the time zone. Adding DAY_MS gives 2026-03-03.
 */
const MONDAY = Date.parse('2026-03-02T00:00+08:00')

/** Settings lie over the active chart. */
function renderOver(chartId: string, section: ReactNode, engine: Partial<Record<keyof ChartController, unknown>> = {}) {
  // Whatever index is asked for, the bar lies at x = 0 of a chart one pixel wide. The ChanLun test
  // relies on this: its signal is at the left edge, so the panel has to open on the right.
  const viewport = { getAllCandles: () => ({ time: [] }), indexToX: () => 0, getChartWidth: () => 1 }
  // The engine is spread last, so a test can add methods or replace the ones here, as the pointer
  // test does with getContext to supply a renderer.
  const controller = { getViewport: () => viewport, getContext: () => CHART, ...engine }
  const status = createStore(() => ({ insetBottom: 0 }))
  // The cast hides from the type checker that the chart is a fragment. A component that begins to
  // call another method of the controller still compiles and fails when it runs; the method then
  // belongs in the engine argument of that test, or here if several need it.
  const chart = { chartId, chartIndex: chartIndexOf(chartId), controller, status } as unknown as HostedChart
  return render(<HostedChartContext value={chart}>{section}</HostedChartContext>)
}

/** The figures of the cards, by their names. */
function figuresIn(container: Element): Record<string, string> {
  // A figure is a dt with its value in the element right after it. A dt without such a neighbour
  // throws, and when two share a name the later one wins, so a doubled name shows up as a missing
  // entry and not as an error.
  const names = [...container.querySelectorAll('dt')]
  return Object.fromEntries(names.map((name) => [name.textContent, name.nextElementSibling!.textContent]))
}

/** The words of the badges, with the direction that their colour tells. */
function chipsIn(container: Element): [string, string | undefined][] {
  // The direction comes from the modifier in the class name, such as "--up". A badge without one
  // of the three gives undefined as its second item, so a lost colour fails the comparison as
  // well.
  const chips = [...container.querySelectorAll('.ks-badge')]
  return chips.map(({ textContent, className }) => [textContent, /--(up|down|neutral)/.exec(className)?.[1]])
}

/** What floats over a chart comes up as a sheet there, once the page has noticed: a busy one does so frames later. */
async function narrowWindow(): Promise<void> {
  // The size is read before anything changes and restored when the test ends. That matters beyond
  // tidiness: the promise below waits for a change of the media query, and in a window that is
  // already narrow no change would come and the test would hang until its timeout.
  const { innerWidth: width, innerHeight: height } = window
  onTestFinished(() => page.viewport(width, height))
  const isNoticed = new Promise<void>((resolve) => {
    // The listener is in place before the viewport is resized, as the event could otherwise pass
    // unheard. It ignores a change to a wide window and releases itself at the first narrow one.
    const release = listen(matchMedia(NARROW_WINDOW), 'change', ({ matches }) => {
      if (!matches) return
      release()
      resolve()
    })
  })
  await page.viewport(400, 800)
  await isNoticed
}

/** Each indicator of a list stands as a field of its own. */
function flat(settings: object, types: readonly string[]): object {
  // For example, ['MACD'] adds { MACD: true }. An indicator that is off has no key at all, so
  // switching one changes one field, where a list would change as a whole.
  return { ...settings, ...Object.fromEntries(types.map((type) => [type, true])) }
}

/** The names of the rows that come or go with each switch. */
async function rowsWithSwitches(container: Element): Promise<Record<string, string[]>> {
  // Presses every switch twice, on and back, and compares the row labels before and after the
  // first press. Settings are thus left as they were found, and the caller can go on to test the
  // controls. A switch that moves no row gets no entry, so a section without dependent rows gives
  // an empty object.
  const rows: Record<string, string[]> = {}
  const names = () => [...container.querySelectorAll('.analysis-form__label')].map(({ textContent }) => textContent)
  const switches = () => container.querySelectorAll<HTMLElement>('[role="switch"]')
  // The switches are queried again by index at each use, because a press may add or remove rows
  // and React may replace elements. The loop ends at the first index without a switch.
  for (let index = 0; switches()[index]; index++) {
    const { ariaLabel } = switches()[index]!
    const before = names()
    // flushSync makes React commit the press before it returns; without it the labels read next
    // could still be the old ones.
    flushSync(() => switches()[index]!.click())
    const after = names()
    // Both directions are needed: a switch that starts on makes its rows vanish, one that starts
    // off makes them appear. Names are compared by presence, so a row that shares its label with
    // another one that stays would go unnoticed.
    const changed = [
      ...before.filter((name) => !after.includes(name)),
      ...after.filter((name) => !before.includes(name)),
    ]
    if (changed.length > 0) rows[ariaLabel!] = changed
    // The second press brings the rows back before the next index is looked up. Skipping it would
    // shift the later switches and leave the settings changed.
    flushSync(() => switches()[index]!.click())
  }
  return rows
}

/**
 * One case of the table below. The optional members have their defaults where the test takes the
 * row apart: nothing to unfold, a reset button present, and no rows that depend on a switch.
 */
interface SectionRow {
  name: string
  Section: () => ReactNode
  /**
   * Texts that are clicked in this order before the controls are looked for, so an entry may be
   * one that appears after the click on the entry before it.
   */
  unfold?: string[]
  hasReset?: boolean
  /** The rows that come and go with a switch. */
  depending?: Record<string, string[]>
  /**
   * Has to fetch the current state from its store at every call. An object captured once would
   * look unchanged after each control and make the comparisons meaningless.
   */
  read: () => object
}

// Takes each section through the same course: note the defaults, open what is folded, compare the
// dependent rows, look for miswired controls in the wide layout and again as a sheet, then change
// the switches and restore. A new section joins by adding a row. If it has rows that come and go
// with a switch, they must be listed in depending, since the comparison is exact.
test.each<SectionRow>([
  {
    name: 'ChanLun',
    Section: ChanLunSettingsSection,
    unfold: ['Assisted', 'Expert settings'],
    depending: {
      'Pivot zones': ['Stroke pivot zones', 'Segment pivot zones'],
      'Turning points': ['Points from', 'Labels'],
    },
    read: () => workspace().chanLunParams,
  },
  {
    name: 'Dow theory',
    Section: DowTheorySettingsSection,
    unfold: ['Expert'],
    read: () => workspace().dowTheoryParams,
  },
  { name: 'smart money', Section: SmcSettingsSection, hasReset: false, read: () => workspace().smcParams },
  { name: 'patterns', Section: PatternSettingsSection, read: () => PatternRecognitionStore.getState().params },
  { name: 'Wyckoff', Section: WyckoffSettingsSection, read: () => WyckoffStructureStore.getState().params },
  {
    name: 'divergences',
    Section: DivergenceSettingsSection,
    depending: { 'Marks on the main chart': ['Opacity'] },
    // The list itself is taken out of the config before flat spreads its entries, so that one
    // press is not seen as a change of both the list and a field.
    read() {
      const { enabledIndicatorTypes, ...config } = DivergencePanelStore.getState().config
      return flat(config, enabledIndicatorTypes)
    },
  },
  {
    name: 'resonance',
    Section: ResonanceSettingsSection,
    // Keeps the types that are enabled and drops the others, as flatMap removes an empty array.
    // Rule overrides of a voter are therefore not part of this comparison; the test of the voters
    // covers them.
    read() {
      const { mountedIndicators, ...config } = ResonancePanelStore.getState().config
      return flat(
        config,
        mountedIndicators.flatMap(({ type, enabled }) => (enabled ? type : [])),
      )
    },
  },
  {
    name: 'the volume profile',
    Section: VolumeProfileSettingsSection,
    // The non-null assertion holds because the test adds a volume profile before its first read.
    // Without that indicator this throws.
    read: () => unpackVolumeProfileParams(workspace().indicators.find(({ type }) => type === 'VOLUME_PROFILE')!.params),
  },
])('each control of $name changes a setting of its own, and the defaults come back', async (row) => {
  const { Section, unfold = [], hasReset = true, depending = {}, read } = row
  await Promise.all([speak('en'), openWorkspace()])
  // Added for every row, though the volume profile alone reads it. It has to come before the
  // defaults are noted, because that row finds its settings in the indicator.
  workspace().addIndicator(createIndicatorInstance('VOLUME_PROFILE'))
  const defaults = read()
  const { container } = await renderOver('chart-0', <Section />)
  for (const name of unfold) await page.getByText(name, { exact: true }).click()
  expect(await rowsWithSwitches(container)).toEqual(depending)
  expect(await findMiswiredControls(container, read)).toEqual([])
  // As a sheet, the same settings have steppers.
  await narrowWindow()
  // A second run is needed because the narrow layout renders other controls for the same settings,
  // and their wiring can be wrong on its own.
  expect(await findMiswiredControls(container, read)).toEqual([])

  // Moves the settings away from their defaults. The check after it keeps the last one honest: if
  // the switches had changed nothing, a reset button that does nothing would pass.
  for (const control of container.querySelectorAll<HTMLElement>('[role="switch"]')) control.click()
  expect(read()).not.toEqual(defaults)
  if (!hasReset) return
  await page.getByRole('button', { name: 'Restore defaults' }).click()
  expect(read()).toEqual(defaults)
})

test('the cards give each level, time and rate under its name', async () => {
  await speak('en')
  const pattern = {
    id: 'a',
    pattern: 'double_bottom',
    direction: 'bullish',
    state: 'confirmed',
    levels: { breakout: 12, target: 14, invalidation: 10 },
    detectedAt: MONDAY,
    confirmedAt: MONDAY + DAY_MS,
    breakoutVolumeRatio: 1.8,
  }
  // The zeros and the minor event are edge cases: endT 0 means an open end and reads "2026-03-02 –
  // …", measured2 0 reads "--", and the event with major false is missing from the list of events
  // further down.
  const range = {
    id: 'b',
    kind: 'accumulation',
    phase: 'B',
    state: 'forming',
    confidence: 'high',
    range: { startT: MONDAY, endT: 0, support: 20, resistance: 24 },
    events: [
      { type: 'sc', t: MONDAY, p: 20, major: true, volumeRatio: 2.5, spreadAtr: 1.5 },
      { type: 'ar', t: MONDAY + DAY_MS, p: 24, major: true, volumeRatio: 1, spreadAtr: 1 },
      { type: 'st', t: MONDAY + 2 * DAY_MS, p: 21, major: false, volumeRatio: 1, spreadAtr: 1 },
    ],
    levels: { invalidation: 19, measured1: 28, measured2: 0 },
    pnf: { conservative: 26, aggressive: 30, columns: 7, box: 0.5, reversal: 3 },
  }
  PatternRecognitionStore.setState({
    status: 'ready',
    result: { asOf: 0, structures: [pattern as unknown as PatternStructure], candles: [] },
    selectedId: 'a',
  })
  // The card shows the range that was clicked, and not the newest one.
  const newer = { ...range, id: 'c', detectedAt: MONDAY, phase: 'C', events: [] }
  // The newer range is first in the list and has phase C and no events. If the card ignored
  // selectedId, it would say "Phase C" and the checks of phase and events below would fail.
  WyckoffStructureStore.setState({
    result: { asOf: 0, structures: [newer, { ...range, detectedAt: 0 }] as unknown as WyckoffStructure[] },
    selectedId: 'b',
  })
  // Two outcomes of a rate: 0.6 with 10 samples reads "60% of 10", while null with 3 samples reads
  // "Too few cases (3)" and shows no percentage.
  const rate = { kind: 'classic', horizonBars: 10 } as const
  DivergencePanelStore.getState().setRuntimeWinRates([
    { ...rate, direction: 'bear', samples: 10, wins: 6, rate: 0.6 },
    { ...rate, direction: 'bull', samples: 3, wins: 1, rate: null },
  ])
  const patterns = await renderOver('chart-0', <PatternSettingsSection />)
  expect(figuresIn(patterns.container)).toEqual({
    Breakout: '12.00',
    Target: '14.00',
    Invalidation: '10.00',
    'Known since': '2026-03-02',
    Confirmed: '2026-03-03',
  })
  expect(chipsIn(patterns.container)).toEqual([['Confirmed', 'up']])
  expect(patterns.container.textContent).toContain('1 active · 0 reached their target · 0 ended')
  expect(patterns.container.textContent).toContain('The breakout had 1.8 times the average volume.')
  // The note depends on the replay running on the chart that the card belongs to. With
  // replayChartIndex 0 it is there, with 1 it goes, although replayMode is still true. The mode is
  // switched off afterwards, because the cards rendered later in this test read the same store.
  const replayNote = page.getByText('In a replay, only the revealed bars are read.')
  useAppStore.setState({ replayMode: true, replayChartIndex: 0 })
  await expect.element(replayNote).toBeVisible()
  useAppStore.setState({ replayChartIndex: 1 })
  await expect.element(replayNote).not.toBeInTheDocument()
  useAppStore.setState({ replayMode: false })
  await page.getByRole('button', { name: 'Ask' }).click()
  expect(getAskAiMenuState()?.values).toEqual({
    name: 'Double bottom',
    detail: 'Confirmed; breakout 12.00, target 14.00, invalidation 10.00',
  })
  const wyckoff = await renderOver('chart-0', <WyckoffSettingsSection />)
  expect(figuresIn(wyckoff.container)).toEqual({
    Phase: 'Phase B',
    Evidence: 'High',
    Resistance: '24.00',
    Support: '20.00',
    Range: '2026-03-02 – …',
    Invalidation: '19.00',
    'Measured move 1': '28.00',
    'Measured move 2': '--',
    'P&F conservative': '26.00',
    'P&F aggressive': '30.00',
  })
  // The card of the patterns is still on the page and has an "Ask" button too, so the search is
  // limited to the container of this one. A search over the whole page would find two and fail.
  await page.elementLocator(wyckoff.container).getByRole('button', { name: 'Ask' }).click()
  expect(getAskAiMenuState()?.values).toEqual({
    name: 'Accumulation',
    detail: 'Forming · Phase B · 20.00 – 24.00',
  })
  expect(wyckoff.container.textContent).toContain('Point and figure: 7 columns, box 0.50, reversal 3.')
  // The list runs from the newest event to the oldest, so AR of 2026-03-03 stands before SC of
  // 2026-03-02. innerText is used because it breaks lines as the layout does; textContent would
  // run the three parts together.
  const events = [...wyckoff.container.querySelectorAll<HTMLElement>('.wyckoff-event')]
  expect(events.map(({ innerText }) => innerText.split('\n'))).toEqual([
    ['AR', 'Automatic rally', '2026-03-03 · 24.00'],
    ['SC', 'Selling climax', '2026-03-02 · 20.00'],
  ])
  await page.elementLocator(events[1]!).hover()
  await expect.element(page.getByText('Vol ratio 2.5 · Range 1.5 ATR')).toBeVisible()
  events[1]!.click()
  expect(WyckoffStructureStore.getState()).toMatchObject({
    selectedId: 'b',
    highlight: { structureId: 'b', t: MONDAY },
  })
  // Waits until the button is shown as pressed before it is clicked again. That second click on
  // the same event is expected to take the highlight away, so the two must not fall into one
  // render.
  await expect.poll(() => events[1]!.ariaPressed).toBe('true')
  events[1]!.click()
  expect(WyckoffStructureStore.getState().highlight).toBeNull()
  // The copy keeps the id "b", and setState merges, so the earlier selection still points at it.
  // The inner range is copied as well, so that the new end does not leak into the first object.
  // With an end at last, the figure reads "2026-03-02 – 2026-03-03".
  const doubted = { ...range, kind: 'distribution', hypothesis: true, unproven: true, springMissing: true, events: [] }
  doubted.range = { ...range.range, endT: MONDAY + DAY_MS }
  WyckoffStructureStore.setState({ result: { asOf: 0, structures: [doubted as unknown as WyckoffStructure] } })
  await expect.element(page.getByRole('heading', { name: 'Distribution (hypothesis)' })).toBeVisible()
  expect(chipsIn(wyckoff.container)).toEqual([['Forming', 'down']])
  expect(figuresIn(wyckoff.container)['Range']).toBe('2026-03-02 – 2026-03-03')
  const hints = [...wyckoff.container.querySelectorAll('.analysis-form__hint')].map(({ textContent }) => textContent)
  expect(hints).toEqual(
    expect.arrayContaining([
      'No test has confirmed the range yet.',
      'The range broke without a spring or an upthrust.',
      'No major event yet.',
    ]),
  )
  const divergences = await renderOver('chart-0', <DivergenceSettingsSection />)
  expect(figuresIn(divergences.container)).toEqual({ Bearish: '60% of 10', Bullish: 'Too few cases (3)' })
})

test('a click on a signal of ChanLun tells each time, score and share under its name', async () => {
  await speak('en')
  // Scores are fractions here and hundredths on the panel: totalScore 0.75 becomes "75 / 100",
  // penaltyScore 0.1 becomes "10" and macdScore 0.31 becomes "MACD: 31". The single letters in the
  // lists make it plain which list a line came from.
  const explain: Partial<ChanLunEvidence> = {
    structureScore: 0.9,
    divergenceScore: 0.8,
    crossLevelScore: 0.7,
    timelinessScore: 0.6,
    penaltyScore: 0.1,
    totalScore: 0.75,
    confidence: 'medium',
    triggers: ['a'],
    missing: ['b'],
    invalidation: ['c'],
    divergenceDetail: { macdScore: 0.31, slopeScore: 0.32, volumeScore: 0.33, compositeScore: 0.34 },
    selectionMeta: { selectedRank: 2, candidates: ['d'], discarded: ['e'] },
    runtime: { bars: 300, firstTime: MONDAY, lastTime: MONDAY + DAY_MS, algorithmVersion: '7' } as ChanLunRuntimeInfo,
    confirmedAt: { index: 7, time: MONDAY + DAY_MS },
  }
  const mark = { index: 5, time: MONDAY, origin: 'assisted', explain }
  // Void from two days after the extreme, so "Void since" reads 2026-03-04. The divergence below
  // has no such field, and that figure is then absent and not blank.
  const point = { ...mark, type: '1buy', invalidated: true, invalidatedAt: { time: MONDAY + 2 * DAY_MS } }
  const divergence = { ...mark, type: 'top', category: 'trend', macdArea1: 4, macdArea2: 1 }
  // Stands in for the chart engine. The host hands its listener to setOnChanLunSignalClick, which
  // stores it here, and the test calls it as the engine would on a click. Until the host has been
  // rendered it does nothing.
  let click: (signal: ChanLunSignal | ChanLunDivergence) => void = () => {}
  const { container } = await renderOver('chart-0', <ChanLunExplainHost />, {
    setOnChanLunSignalClick: (listener: typeof click) => (click = listener),
    setSignalExplained() {},
    getChanLunResult() {},
  })
  // Joins the mark, which is in a data attribute and not in the text, with the words of the line.
  // A trigger gets "✓", a reason for invalidation "!", and the other lines "·".
  const linesShown = () =>
    [...container.querySelectorAll<HTMLElement>('.chanlun-explain__line')].map(
      ({ dataset, textContent }) => `${dataset['mark']} ${textContent}`,
    )
  const scores = {
    'Rule score': '75 / 100',
    Grade: 'Medium',
    Structure: '90',
    Divergence: '80',
    'Other levels': '70',
    Timeliness: '60',
    Penalty: '10',
  }
  const lines = ['· MACD: 31', '· Slope: 32', '· Volume: 33', '· Together: 34', '✓ a', '· b', '! c', '· d', '· e']
  click(point as unknown as ChanLunSignal)
  await expect.element(page.getByText('Upward turn, type 1')).toBeVisible()
  // The signal stands at the left edge of the chart.
  expect(container.querySelector<HTMLElement>('.chanlun-explain')!.dataset['side']).toBe('right')
  const times = { Extreme: '2026-03-02', 'Known since': '2026-03-03' }
  expect(figuresIn(container)).toEqual({ ...times, 'Void since': '2026-03-04', ...scores })
  expect(linesShown()).toEqual(lines)
  click(divergence as unknown as ChanLunDivergence)
  await expect.element(page.getByText('Bearish divergence (BC)')).toBeVisible()
  expect(figuresIn(container)).toEqual({ ...times, ...scores })
  // The loss is worked out from the two areas of the divergence: from 4 to 1 is 3 of 4, so 75%.
  const structure = ['· Structure: a trend through two pivot zones', '· The MACD area went from 4.00 to 1.00, 75% less']
  expect(linesShown()).toEqual([...structure, ...lines])
  expect(container.textContent).toContain('Based on 300 bars, 2026-03-02 to 2026-03-03 · Rules 7')
  // A point may be broken before anybody could know it.
  click({ ...point, invalidatedAt: { time: MONDAY } } as unknown as ChanLunSignal)
  await expect.element(page.getByText('Upward turn, type 1')).toBeVisible()
  // Broken on 2026-03-02 but confirmed on 2026-03-03: the panel gives the later of the two, so
  // "Void since" is never before "Known since".
  expect(figuresIn(container)['Void since']).toBe('2026-03-03')
  // The theory weighs the slope of the moves, which its score tells.
  const theory = {
    ...divergence,
    type: 'bottom',
    category: 'consolidation',
    origin: 'theory',
    explain: { ...explain, divergenceDetail: undefined },
  }
  click(theory as unknown as ChanLunDivergence)
  await expect.element(page.getByText('Bullish divergence (BC)')).toBeVisible()
  // The 80% is divergenceScore 0.8. The areas alone would give 75%, so this line also shows that
  // the two figures are not mixed up.
  expect(linesShown().slice(0, 3)).toEqual([
    '· Structure: a range around one pivot zone',
    '· MACD area: 4.00 → 1.00',
    '· Force lost: 80%',
  ])
  // The evidence still carries its scores, yet a signal of this origin shows the two times and no
  // score at all.
  click({ ...mark, type: '2sell', origin: 'theory' } as unknown as ChanLunSignal)
  await expect.element(page.getByText("It follows from the theory's definition alone, and has no score.")).toBeVisible()
  expect(figuresIn(container)).toEqual(times)
})

test('the explanation of a ChanLun signal follows the pointer to the next, and closes when a replay goes back', async () => {
  await Promise.all([speak('en'), openWorkspace()])
  const explain = { triggers: [], missing: [], invalidation: [] }
  // Their position in the array doubles as the x of the pointer: chanLunSignalAt returns
  // signals[x], so x = 1 lies on "2sell". The types differ so that each has a title of its own.
  const signals = ['1buy', '2sell', '3buy'].map((type, index) => ({
    type,
    index,
    time: MONDAY,
    origin: 'theory',
    explain,
  }))
  let click: (signal: unknown) => void = () => {}
  const chanLunSignalAt = ({ x }: { x: number }) => signals[x]
  await renderOver('chart-0', <ChanLunExplainHost />, {
    getContext: () => ({ ...CHART, renderers: { analysesRenderer: { chanLunSignalAt } } }),
    setOnChanLunSignalClick: (listener: typeof click) => (click = listener),
    setSignalExplained() {},
    getChanLunResult() {},
  })
  // Gives undefined while no panel is open, which is how the test tells that it has closed.
  const title = () => document.querySelector('.chanlun-explain [id]')?.textContent
  const pointAt = (x: number, chartIndex = 0) =>
    useMousePositionStore.setState({ mousePosition: { x, y: 0, chartIndex } })
  // A signal under the pointer explains itself only once another one was clicked.
  flushSync(() => pointAt(2))
  expect(title()).toBeUndefined()
  flushSync(() => click(signals[0]))
  const shown = [title()]
  // The last step is x = 0 on chart 1. If the panel ignored the chart of the pointer, it would go
  // back to the first signal; instead the title stays at type 3, which is why the third one is
  // expected twice.
  for (const [x, chartIndex] of [[1], [2], [0, 1]] as const) {
    flushSync(() => pointAt(x, chartIndex))
    shown.push(title())
  }
  const third = 'Upward turn, type 3'
  expect(shown).toEqual(['Upward turn, type 1', 'Downward turn, type 2', third, third])
  // Entering the replay closes the panel. After a new click, the step forward from 5 to 6 leaves
  // it open and the step back from 6 to 5 closes it, so the direction of the move decides and not
  // the change itself.
  useAppStore.setState({ replayMode: true, replayChartIndex: 0, replayIndex: 5 })
  await expect.poll(title).toBeUndefined()
  click(signals[0])
  useAppStore.setState({ replayIndex: 6 })
  await expect.poll(title).toBe('Upward turn, type 1')
  useAppStore.setState({ replayIndex: 5 })
  await expect.poll(title).toBeUndefined()
})

test('each voter shows its own vote, and its pin puts it onto the chart', async () => {
  await Promise.all([speak('en'), openWorkspace()])
  // Two of the voters have a vote. The Bollinger midline is enabled but not in this list, and its
  // row is expected to read Neutral.
  const votes: ResonanceSnapshot['votes'] = [
    { type: 'MACD', bias: 'long' },
    { type: 'SAR', bias: 'short' },
  ]
  const store = ResonancePanelStore.getState()
  store.enableAllIndicators()
  store.setChartRuntimeSnapshot('chart-0', { ...EMPTY_RESONANCE_SNAPSHOT, votes })
  const { container } = await renderOver('chart-0', <ResonanceSettingsSection />)
  const rows = [...container.querySelectorAll('.analysis-form__row')].map(({ textContent }) => textContent)
  expect(rows).toEqual(expect.arrayContaining(['MACDLong', 'Parabolic SARShort', 'Bollinger midlineNeutral']))
  await page.getByRole('button', { name: 'Show Parabolic SAR on the chart' }).click()
  // The workspace had no indicators before, so an exact list shows that the pin added the one it
  // names and nothing else.
  expect(workspace().indicators.map(({ type }) => type)).toEqual(['SAR'])
  // The first voter is the moving averages.
  await page.getByRole('button', { name: 'Show the rule' }).first().click()
  await page.getByRole('spinbutton', { name: 'Slow' }).fill('90')
  const rule = () => ResonancePanelStore.getState().config.mountedIndicators[0]!.ruleOverrides
  // An override holds just the field that was changed, and without any change there is no override
  // object at all, hence undefined after the plain rule is restored.
  expect(rule()).toEqual({ slowPeriod: 90 })
  await page.getByRole('button', { name: 'Use the plain rule' }).click()
  expect(rule()).toBeUndefined()
  // Typing 90 makes an override, and 60 is the value of the plain rule. Typing it by hand has to
  // remove the override as the button does, so the button disappears.
  for (const period of ['90', '60']) await page.getByRole('spinbutton', { name: 'Slow' }).fill(period)
  await expect.element(page.getByRole('button', { name: 'Use the plain rule' })).not.toBeInTheDocument()
  // store is the state as it was when it was read, which is good enough for the number of voters.
  // What the buttons changed has to be fetched with getState again, as in the loop.
  for (const [name, count] of [
    ['All off', 0],
    ['All on', store.config.mountedIndicators.length],
  ] as const) {
    await page.getByRole('button', { name }).click()
    const { mountedIndicators } = ResonancePanelStore.getState().config
    expect(mountedIndicators.filter(({ enabled }) => enabled)).toHaveLength(count)
  }
})

test('the needle of the lamp stands on the leading side, and its tooltip tells each vote', async () => {
  await speak('en')
  const votes: ResonanceSnapshot['votes'] = [
    { type: 'MACD', bias: 'long' },
    { type: 'SAR', bias: 'short' },
  ]
  const store = ResonancePanelStore.getState()
  store.setEnabled(true)
  store.enableAllIndicators()
  store.setShowFloatingLamp(true)
  // Sends a new count of votes to the lamp. The total stays at 10, so the three numbers should add
  // up to it, and the list of single votes stays the same because the tooltip reads that and not
  // the counts.
  const vote = (
    longVotes: number,
    shortVotes: number,
    neutralVotes: number,
    state: ResonanceSnapshot['state'] = 'mixed',
  ) => {
    const counts = { state, longVotes, shortVotes, neutralVotes, totalEnabledIndicators: 10 }
    store.setChartRuntimeSnapshot('chart-0', { ...EMPTY_RESONANCE_SNAPSHOT, ...counts, votes })
  }
  vote(6, 4, 0)
  const engine = { getCanvasElements: () => ({ main: document.createElement('canvas') }), setResonanceLampBox() {} }
  const { container } = await renderOver('chart-0', <ResonanceLayer isActive showsLegend compact={false} />, engine)
  const needle = () => {
    const { dataset, style } = container.querySelector<HTMLElement>('.resonance-lamp .resonance-dot')!
    return [dataset['tone'], style.left]
  }
  // The needle starts from the middle and moves by half the lead: 6 against 4 of 10 is a lead of
  // 20%, so 50 + 10 = 60%. Further down, 5 against 4 gives 55% and 3 against 5 gives 40%. A lead
  // of one vote in ten still has the neutral tone, a lead of two takes the colour of its side.
  expect(needle()).toEqual(['long', '60%'])
  await page.getByRole('meter').hover()
  const told = page.getByRole('group', { name: 'Votes' })
  await expect.element(told).toHaveTextContent('4 short · 0 neutral · 6 long')
  const dots = told.element().querySelectorAll<HTMLElement>('.resonance-dot')
  expect(Array.from(dots, (dot) => [dot.dataset['tone'], dot.parentElement!.textContent])).toEqual([
    ['long', 'MACD · Long'],
    ['short', 'Parabolic SAR · Short'],
  ])
  vote(5, 4, 1)
  await expect.poll(needle).toEqual(['neutral', '55%'])
  vote(3, 5, 2)
  await expect.poll(needle).toEqual(['short', '40%'])
  // A sheet's lamp has no tooltip, so it counts the votes itself.
  await narrowWindow()
  vote(1, 8, 1, 'bear')
  await expect.poll(() => container.querySelector('.resonance-lamp__label')!.textContent).toBe('Bearish 8/10')
  store.disableAllIndicators()
  await expect.poll(() => container.querySelector('.resonance-lamp')).toBeNull()
})

test('a layer of Dow theory that loads late brings its guide after the switch, not over settings that were opened', async () => {
  await Promise.all([speak('en'), openWorkspace()])
  onTestFinished(closeAnalysisSettings)
  // Mounting stands for the late arrival of the layer. The result is read right after the render,
  // and the layer is taken down again so that the second call begins with a fresh mount.
  const hasGuide = async () => {
    const { unmount } = await renderOver('chart-0', <DowTheoryLayer isActive showsLegend compact={false} />)
    const count = page.getByRole('dialog', { name: 'What Dow theory does' }).elements().length
    await unmount()
    return count > 0
  }
  workspace().addIndicator(createIndicatorInstance('DOW_THEORY'))
  openAnalysisSettings('DOW_THEORY')
  const whenOpened = await hasGuide()
  // The indicator has to go first, since toggleAnalysis would otherwise switch it off. This time
  // it comes on through the switch and without opened settings, so the guide is expected.
  workspace().removeIndicator('DOW_THEORY')
  toggleAnalysis('DOW_THEORY')
  expect({ whenOpened, whenSwitchedOn: await hasGuide() }).toEqual({ whenOpened: false, whenSwitchedOn: true })
})

test('on a device that has chosen no display of Dow theory, the settings go by the marks that are drawn', async () => {
  await Promise.all([speak('en'), openWorkspace()])
  // The flag is part of the workspace and not a choice made on the device. Since it draws the
  // detailed marks, the card has to start at "Expert", or the marks on the chart would have no
  // visible switch.
  workspace().updateDowTheoryParams({ showPatternDetails: true })
  await renderOver('chart-0', <DowTheorySettingsSection />)
  await expect.element(page.getByRole('radio', { name: 'Expert' })).toBeChecked()
})

test('each preset of Dow theory sets the swings and the range that it names, and a beginner keeps no hidden mark', async () => {
  await Promise.all([speak('en'), openWorkspace()])
  const { container } = await renderOver('chart-0', <DowTheorySettingsSection />)
  const switches = () => [...container.querySelectorAll<HTMLInputElement>('[role="switch"]')]
  await page.getByText('Expert', { exact: true }).click()
  // Everything is switched on first, so that a switch found off at the end was turned off by the
  // change to "Beginner". The way back to "Expert" is needed to see those switches again.
  for (const control of switches()) if (!control.checked) control.click()
  await page.getByText('Beginner', { exact: true }).click()
  await page.getByText('Expert', { exact: true }).click()
  expect(switches().flatMap(({ checked, ariaLabel }) => (checked ? [] : ariaLabel))).toEqual([
    'Swing labels',
    'Volume marks',
    'Secondary trend',
    'Minor trend',
    'Stage of the trend',
  ])
  // The settings hold fractions and counts where the buttons speak in words: 15% is 0.15, and a
  // window of 0 bars means all of them.
  for (const [name, primaryMinChangePct, analysisWindow] of [
    ['Long term Swings of 15%, over all bars', 0.15, 0],
    ['Short term Swings of 4%, over 60 bars', 0.04, 60],
    ['Swing Swings of 8%, over 120 bars', 0.08, 120],
  ] as const) {
    await page.getByRole('button', { name, exact: true }).click()
    expect(workspace().dowTheoryParams).toMatchObject({ primaryMinChangePct, analysisWindow })
  }
  await page.getByRole('button', { name: 'Introduction' }).click()
  await expect.element(page.getByRole('dialog', { name: 'What Dow theory does' })).toBeVisible()
})

test('each light shows the vote of its own timeframe, and the summary counts them', async () => {
  await speak('en')
  // The weekly entry has an error in place of a signal. It gets the tone "none" and counts for
  // neither side, so the summary tells of 2 bullish and 1 bearish.
  const timeframes = {
    '15m': { signal: 'bearish', score: 20 },
    '1h': { signal: 'bullish', score: 70 },
    '1d': { signal: 'bullish', score: 80 },
    '1w': { error: 'No bars' },
  }
  // The number 600519 as a key becomes the string "600519", which is the code of the symbol below.
  vi.mocked(postDataKlineJson).mockResolvedValue({ results: { 600519: { timeframes } } })
  useAuthStore.setState({ isLoggedIn: true })
  const symbol = { code: '600519', name: '', market: 'SH', type: 'stock', instrumentId: 'cn.stock.sse.600519' } as const
  const { container, getByRole, getByTestId, getByText } = await render(<MultiTimeframeLights symbol={symbol} />)
  await expect.element(getByTestId('resonance-summary')).toHaveTextContent('Mixed · 2 bullish, 1 bearish')
  const lights = [...container.querySelectorAll<HTMLElement>('.resonance-lights .resonance-dot')]
  expect(lights.map((light) => [light.parentElement!.textContent, light.dataset['tone']])).toEqual([
    ['15 min', 'short'],
    ['1 h', 'long'],
    ['Daily', 'long'],
    ['Weekly', 'none'],
  ])
  await getByText('15 min').hover()
  await expect.element(page.getByText('Short 20')).toBeVisible()
  const neutral = { signal: 'neutral', score: 50 }
  const { '1h': bullish, '15m': bearish } = timeframes
  // The second number counts the timeframes that answered, not the four lights: a single weekly
  // vote gives 1/1. A neutral answer counts there too, so two bullish and one neutral give 2/3 and
  // turn "All" into "Mostly". An empty answer has no vote.
  for (const [answer, summary] of [
    [{ '1w': bullish }, 'All bullish · 1/1'],
    [{ '1d': bullish, '1w': bullish, '1h': neutral }, 'Mostly bullish · 2/3'],
    [{ '1w': bearish }, 'All bearish · 1/1'],
    [{ '1d': bearish, '1w': bearish, '1h': neutral }, 'Mostly bearish · 2/3'],
    [{}, 'No vote'],
  ] as const) {
    // The new answer is set before the press on "Refresh", because that press is what asks for it.
    vi.mocked(postDataKlineJson).mockResolvedValue({ results: { 600519: { timeframes: answer } } })
    await getByRole('button', { name: 'Refresh' }).click()
    await expect.element(getByTestId('resonance-summary')).toHaveTextContent(summary)
  }
})

test('a selected candle signal does not stand beside a note that there are no patterns', async () => {
  await speak('en')
  const signal = {
    id: 'a',
    pattern: 'hammer',
    direction: 'bullish',
    state: 'confirmed',
    context: 'after_decline',
    bars: [MONDAY],
  }
  // No structures but one selected candle signal: the case in which a note about missing patterns
  // would contradict the card shown beside it.
  const result = { asOf: 0, structures: [], candles: [signal as CandleSignal] }
  PatternRecognitionStore.setState({ status: 'ready', result, selectedId: 'a' })
  useAppStore.setState({ currentSymbol: { code: 'BTC/USDT', name: 'Coin', market: 'FX', type: 'crypto' } })
  const { container } = await renderOver('chart-1', <PatternSettingsSection />)
  expect(container.textContent).toContain('Results for Bitcoin')
  expect(container.textContent).toContain('HammerConfirmedAfter a decline')
  expect(chipsIn(container)).toEqual([['Confirmed', 'up']])
  expect(container.textContent).not.toContain('No chart pattern')

  // Where the settings are a sheet, a question puts all away that lies over the agent.
  openIndicatorPicker()
  useOpenAnalysis.setState({ type: 'PATTERNS' })
  await narrowWindow()
  await page.getByRole('button', { name: 'Ask' }).click()
  // The menu hands over a callback for when the question has been sent. Calling it has to close
  // both the settings and the indicator picker, which were opened above.
  const { values, onDone } = getAskAiMenuState()!
  expect(values).toEqual({ name: 'Hammer', detail: 'Confirmed, After a decline' })
  onDone!()
  expect([useOpenAnalysis.getState().type, useIndicatorScreens.getState().isPickerOpen]).toEqual([null, false])
})

test('indicators that agree on a divergence which is still forming say so', async () => {
  await speak('en')
  const resonance = { indicators: ['MACD', 'RSI'], anchorIndex: 9 }
  const record = {
    indicator: 'RSI',
    kind: 'classic',
    direction: 'bull',
    confirmation: 'forming',
    endIndex: 9,
    strength: 0.5,
  }
  // The chart id has to match the one given to renderOver below. The record ends at bar 9, where
  // the shared divergence is anchored too, and it appears twice: once in the row of the indicators
  // that agree, and once in its own row, marked "Shared" and with its strength 0.5 as 50%.
  DivergencePanelStore.getState().setChartRuntime('chart-1', [{ ...record, resonance } as DivergenceRecord])
  const { container } = await renderOver('chart-1', <DivergenceSettingsSection />)
  expect(container.textContent).toContain('MACD · RSIForming · Bullish')
  expect(container.textContent).toContain('RSIShared · Forming · Bullish 50%')
})

test('each drag of a slider of the volume profile is one undo step', async () => {
  await speak('en')
  useAppStore.getState().addIndicator(createIndicatorInstance('VOLUME_PROFILE'))
  const { getByRole } = await render(<VolumeProfileSettingsSection />)
  const rows = getByRole('slider', { name: 'Rows' })
  // Counted after the indicator was added, so that a step recorded for the adding does not enter
  // the difference.
  const stepsBefore = useAppHistoryStore.getState().done.length
  for (const values of [
    ['30', '31', '32'],
    ['50', '51', '52'],
  ]) {
    // The click begins a new drag, and the three values after it belong to that drag. Six changes
    // thus make two steps, and one undo goes from 52 back to 32, the end of the first drag, and
    // not to 51.
    await rows.click()
    for (const value of values) await rows.fill(value)
  }
  expect(useAppHistoryStore.getState().done.length - stepsBefore).toBe(2)
  undoAppHistory()
  await expect.element(rows).toHaveValue('32')
})

/** A row whose owner keeps what it is given. */
function KeptNumber(props: Partial<Parameters<typeof SettingsNumberRow>[0]>) {
  // Starts at 9, which is neither the default 5 nor a limit, so a field that fell back can be told
  // from one that kept its number. In the row, value and onChange come after the spread props, so
  // a test can change the limits but not take over the value.
  const [value, setValue] = useState(9)
  return (
    <SettingsNumberRow label="Fast period" initial={5} min={2} max={120} {...props} value={value} onChange={setValue} />
  )
}

test('a field that is left takes the nearest number in range, and an empty one its default', async () => {
  const { getByRole } = await render(<KeptNumber />)
  // What is typed and what remains once the focus has left: 500 is cut to the maximum 120, 1 is
  // raised to the minimum 2, and an empty field takes initial, 5, and not the 9 it had before.
  for (const [text, left] of [
    ['500', '120'],
    ['1', '2'],
    ['', '5'],
  ] as const) {
    await getByRole('spinbutton').fill(text)
    await userEvent.tab()
    await expect.element(getByRole('spinbutton')).toHaveValue(left)
  }
})

test('in a sheet a refusal goes with the number that it was for, and a stepper ends at its limits', async () => {
  await speak('en')
  await narrowWindow()
  // With typed, a number out of range is refused and not cut. Leaving the field removes the
  // message and brings back 9, the last number that was accepted, where the test before this one
  // would have got 120.
  const { getByRole, rerender } = await render(<KeptNumber typed />)
  await getByRole('spinbutton').fill('500')
  await expect.element(getByRole('alert')).toHaveTextContent('Enter a number from 2 to 120')
  await userEvent.tab()
  await expect.element(getByRole('alert')).not.toBeInTheDocument()
  await expect.element(getByRole('spinbutton')).toHaveValue('9')
  // A rerender keeps the state, so the value is still 9 and lies between the new limits, with one
  // step to go up and one to go down.
  await rerender(<KeptNumber min={8} max={10} />)
  for (const [press, other] of [
    ['Increase', 'Decrease'],
    ['Decrease', 'Increase'],
  ] as const) {
    const button = getByRole('button', { name: press })
    // Two presses cover the whole range from 8 to 10. Going up from 9, the first press reaches 10
    // and disables the button, and the check skips the second, as a click on a disabled button
    // would wait in vain. Going down from 10, both are needed.
    for (let value = 8; value < 10; value++) if (button.element().matches(':enabled')) await button.click()
    await expect.element(button).toBeDisabled()
    await expect.element(getByRole('button', { name: other })).toBeEnabled()
  }
})
