import { getLocale } from '#app/i18n/i18n.ts'
import type { ChartContext } from '#chart/engine/assembly/ChartContext.ts'
import type { BarsMark } from '#chart/engine/bars/ChartBars.ts'
import { ChartState } from '#chart/engine/context/ChartState.ts'
import { getReplacedHolidayCalendars } from '#packages/core/markets/calendars/holidayCalendars.ts'
import { getUiFontFamily } from '#packages/core/theme/canvasFont.ts'
import type { FontFile, PostedViewport, StateUpdate, Surroundings } from './messages.ts'

/** The fields that only the page's canvases read. Every other field of `ChartState` travels, also a new one. */
const PAGE_ONLY_FIELDS: ReadonlySet<string> = new Set<keyof ChartState>([
  'dailyBasicIndex',
  'legendContext',
  'legendRightInset',
  'resonanceBars',
  'resonanceCanvasMarkersEnabled',
  'resonanceThreshold',
  'divergenceRecords',
  'divergenceAnnotationsEnabled',
  'divergenceIdleAlpha',
  'showGapMarks',
  'analysisAnnotations',
  'agentIndicatorNotes',
  'patternOverlay',
  'patternAnnotationsEnabled',
  'wyckoffOverlay',
  'wyckoffAnnotationsEnabled',
  'flashArrow',
  'hoveredSubPanelDividerIndex',
  'hoveredAnnotation',
  'annotationTooltipPos',
  'hoveredDivergenceKey',
  'isOverTextDrawing',
  'isSignalExplained',
  'isDrawing',
  'hoveredAgentNoteId',
])

/** The pointer is left out because it changes with every step of a pan. It travels with the viewport instead. */
const COMPARED_FIELDS = (Object.keys(new ChartState()) as (keyof ChartState)[]).filter(
  (name) => !PAGE_ONLY_FIELDS.has(name) && name !== 'mousePosition',
)

/** What was last sent of one field. `copy` is a shallow copy of a set or a small record, which may change in place. */
interface SentValue {
  value: unknown
  copy?: readonly unknown[]
}

/**
 * Turns a chart into the smallest message that brings the worker up to date. It remembers what it has serialised, so
 * the caller must call `reset` when a message did not reach the worker.
 */
export class RenderStateSerializer {
  private readonly sent = new Map<string, SentValue>()
  private barsMark: BarsMark | undefined
  private lastViewportVersion = -1
  private font: Surroundings['font'] | undefined

  constructor(private readonly context: ChartContext) {}

  /** Makes the next message carry the whole series and every field. */
  reset(): void {
    this.barsMark = undefined
  }

  serializeRenderState(): StateUpdate {
    const { context } = this
    const bars = context.viewport.getAllCandles()
    const isNewSeries = this.barsMark?.generation !== bars.generation
    const baseLength = bars.firstChangedSince(this.barsMark)
    const hasMoved = context.viewport.getVersion() !== this.lastViewportVersion
    this.barsMark = bars.mark()
    this.lastViewportVersion = context.viewport.getVersion()
    // Earlier bars shift the results of scripts in place, so with a new series no field counts as unchanged.
    if (isNewSeries) this.sent.clear()

    const around = this.readSurroundings()
    const surroundings = this.takeChanges(around, Object.keys(around) as (keyof Surroundings)[])
    const changes = this.takeChanges<ChartState>(context, COMPARED_FIELDS)
    const { mousePosition } = context
    const hasPointerMoved = !!this.takeChanges<ChartState>(context, ['mousePosition'])
    if (!isNewSeries && baseLength === bars.length && !changes && !surroundings) {
      if (!hasMoved && !hasPointerMoved) return { type: 'RENDER' }
      return { type: 'UPDATE_VIEWPORT', payload: { viewport: this.readViewport(), mousePosition } }
    }

    const state = { ...changes, mousePosition }
    const payload = { viewport: this.readViewport(), state, surroundings: surroundings ?? {} }
    const candleBuffer = bars.pack(baseLength)
    if (isNewSeries) return { type: 'UPDATE_STATE', payload, candleBuffer }
    return { type: 'UPDATE_STATE_APPEND', payload, candleBuffer, baseLength, baseLastTime: bars.time[baseLength - 1] }
  }

  /** Returns the named fields that differ from what was last sent, or undefined when none does. */
  private takeChanges<Fields>(fields: Fields, names: readonly (keyof Fields & string)[]): Partial<Fields> | undefined {
    let changes: Partial<Fields> | undefined
    for (const name of names) {
      const value = fields[name]
      const last = this.sent.get(name)
      if (last && isUnchanged(last, value)) continue
      this.sent.set(name, { value, copy: contentsOf(value) })
      changes ??= {}
      changes[name] = value
    }
    return changes
  }

  private readViewport(): PostedViewport {
    return Object.assign(this.context.viewport.toSnapshot(), { candles: undefined, calendarBarModel: undefined })
  }

  private readSurroundings(): Surroundings {
    const { renderers, clock } = this.context
    const { renko, range, kagi, lineBreak, baseline } = renderers.candlestickRenderer.getOptions()
    const family = getUiFontFamily()
    if (this.font?.family !== family) this.font = { family, files: findFontFiles(family) }
    return {
      renkoOptions: renko,
      rangeOptions: range,
      kagiOptions: kagi,
      lineBreakOptions: lineBreak,
      baselineOptions: baseline,
      pointFigureConfig: renderers.pointFigureRenderer.getConfig(),
      scriptBarcolors: renderers.candlestickRenderer.getScriptBarcolors(),
      holidayCalendars: getReplacedHolidayCalendars(),
      locale: getLocale(),
      font: this.font,
      prefersReducedMotion: clock.prefersReducedMotion?.() ?? false,
    }
  }
}

/** Lists and results are replaced when they change, so their identity tells. Sets and small records need a look inside. */
function isUnchanged({ value: sentValue, copy }: SentValue, value: unknown): boolean {
  if (!copy) return Object.is(sentValue, value)
  // This runs for every small record at every tick and pan step, so it compares without making another copy.
  let at = 0
  if (value instanceof Set) {
    for (const member of value) if (!Object.is(member, copy[at++])) return false
  } else if (isPlainRecord(value)) {
    for (const key in value) if (key !== copy[at++] || !Object.is(value[key], copy[at++])) return false
  } else return false
  return at === copy.length
}

/** Returns the members of a set, or the keys and values of a record that holds no other object. */
function contentsOf(value: unknown): unknown[] | undefined {
  if (value instanceof Set) return [...value]
  if (!isPlainRecord(value)) return undefined
  const contents: unknown[] = []
  for (const key in value) {
    const item = value[key]
    if (typeof item === 'object' && item !== null) return undefined
    contents.push(key, item)
  }
  return contents
}

function isPlainRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value?.constructor === Object
}

/** A worker does not see the page's fonts, so it is told where the files of the families in use are. */
function findFontFiles(families: string): FontFile[] {
  return [...document.styleSheets].flatMap((sheet) =>
    readableRules(sheet)
      .filter((rule) => rule instanceof CSSFontFaceRule)
      .map(({ style }) => ({
        family: style.getPropertyValue('font-family').replaceAll(/["']/g, ''),
        source: style
          .getPropertyValue('src')
          .replaceAll(
            /url\("([^"]*)"\)/g,
            (_, url: string) => `url("${new URL(url, sheet.href ?? document.baseURI)}")`,
          ),
        weight: style.getPropertyValue('font-weight') || 'normal',
        style: style.getPropertyValue('font-style') || 'normal',
      }))
      .filter(({ family }) => families.includes(family)),
  )
}

function readableRules(sheet: CSSStyleSheet): CSSRule[] {
  try {
    return [...sheet.cssRules]
  } catch {
    // A sheet of another origin, such as one that a browser extension adds, refuses to be read. It has none of our fonts.
    return []
  }
}
