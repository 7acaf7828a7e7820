import { localeStore } from '#app/i18n/i18n.ts'
import type { Locale } from '#app/i18n/locale.ts'
import type { FrameContext } from '#chart/engine/assembly/createChartRenderers.ts'
import { ChartBars } from '#chart/engine/bars/ChartBars.ts'
import { SYSTEM_CLOCK, type ChartClock } from '#chart/engine/context/ChartClock.ts'
import type { ChartState } from '#chart/engine/context/ChartState.ts'
import { forgetTextWidths } from '#chart/engine/frames/measureTextCached.ts'
import type { Release } from '#packages/core/lifetime/Owner.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import { registerHolidayCalendar } from '#packages/core/markets/calendars/holidayCalendars.ts'
import { provideUiFontFamily } from '#packages/core/theme/canvasFont.ts'
import type { PineEngine } from '#pine/engine/PineEngine.ts'
import type {
  FontFile,
  FrameRequest,
  PageMessage,
  ScriptRequest,
  StateUpdate,
  Surroundings,
  WorkerMessage,
} from './messages.ts'
import { WorkerRenderEngine } from './WorkerRenderEngine.ts'

/** What the worker needs of its thread. */
interface ChartWorkerHost {
  post(message: WorkerMessage, transfer?: Transferable[]): void
  fonts: { add(font: FontFace): unknown }
  clock?: ChartClock
}

/** The first frame waits this long for the fonts, so that the labels do not flash in a fallback. */
const FONT_WAIT_MS = 300

interface LatePainter {
  isNeeded(state: Partial<ChartState>): boolean | undefined
  load(): Promise<(context: FrameContext) => void>
}

/** A new chart shows neither indicators nor scripts, so these painters are no part of the worker's start. */
const LATE_PAINTERS: readonly LatePainter[] = [
  {
    isNeeded: ({ overlayIndicators = [], subIndicators = [] }) => overlayIndicators.length + subIndicators.length > 0,
    load: () => import('#chart/indicators/addIndicatorPainters.ts').then((module) => module.addIndicatorPainters),
  },
  {
    isNeeded: ({ hasScriptOutput }) => hasScriptOutput,
    load: () =>
      import('#chart/indicators/scripts/ScriptPlotPass.ts').then(({ ScriptPlotPass }) => (context) => {
        context.renderers.scriptRenderer = new ScriptPlotPass(context)
      }),
  },
]

const log = createLogger('ChartWorker')

/**
 * The worker's side of the channel. It applies the page's messages to a `WorkerRenderEngine`, loads the texts and fonts
 * that they name, and draws at most once for each animation frame. It catches no failure of a message or a frame: the
 * worker's error event tells the page, which then draws the chart itself.
 */
export class ChartWorker {
  private readonly clock: ChartClock
  private readonly engine: WorkerRenderEngine
  private cancelFrame: Release | undefined
  private frameId = 0
  private isReportDue = false
  /** An update has been missed, so nothing is taken or drawn until the whole state has come again. */
  private isOutOfStep = false
  /** Until the first texts have loaded, a frame would show their keys. */
  private hasTexts = false
  /** Resolves when the texts and fonts asked for so far have loaded or failed. */
  private loading: Promise<unknown> = Promise.resolve()
  private fontsLoaded = Promise.resolve()
  private readonly fontSources = new Set<string>()
  private waitingCaptures = 0
  private readonly requestedPainters = new Set<LatePainter>()
  private scriptEngine: PineEngine | undefined

  constructor(private readonly host: ChartWorkerHost) {
    this.clock = host.clock ?? SYSTEM_CLOCK
    this.engine = new WorkerRenderEngine(this.clock, (load) => this.redrawAfter(load))
  }

  chartWorkerOnMessage(message: PageMessage): void {
    switch (message.type) {
      case 'INIT':
        this.engine.init(message.payload.canvas)
        return this.requestFrame()
      case 'UPDATE_STATE':
      case 'UPDATE_STATE_APPEND':
      case 'UPDATE_VIEWPORT':
      case 'RENDER':
        return this.update(message)
      case 'CAPTURE':
        this.waitingCaptures++
        return this.serveCaptures()
      case 'EXECUTE_SCRIPT':
        return void this.executeScript(message.payload)
    }
  }

  private update(message: StateUpdate & { frame: FrameRequest }): void {
    const { engine } = this
    if (message.type === 'UPDATE_STATE') this.isOutOfStep = false
    if (this.isOutOfStep) return
    if (message.type === 'UPDATE_STATE_APPEND' && !engine.holdsBars(message.baseLength, message.baseLastTime)) {
      this.isOutOfStep = true
      return this.host.post({ type: 'EVENT', name: 'bars-out-of-step' })
    }

    if (message.type === 'UPDATE_VIEWPORT')
      engine.updateViewport(message.payload.viewport, message.payload.mousePosition)
    else if (message.type !== 'RENDER') {
      this.adoptSurroundings(message.payload.surroundings)
      this.loadPainters(message.payload.state)
      engine.updateState(
        message.payload,
        message.candleBuffer,
        'baseLength' in message ? message.baseLength : undefined,
      )
    }
    this.frameId = message.frame.id
    engine.prepareFrame(message.frame)
    this.requestFrame()
    this.serveCaptures()
  }

  private loadPainters(state: Partial<ChartState>): void {
    for (const painter of LATE_PAINTERS) {
      if (this.requestedPainters.has(painter) || !painter.isNeeded(state)) continue
      this.requestedPainters.add(painter)
      this.redrawAfter(
        painter
          .load()
          .then((add) => this.engine.addPainters(add))
          .catch(reportError),
      )
    }
  }

  /** Applies the settings that belong to the whole thread rather than to the engine. */
  private adoptSurroundings({ locale, font, holidayCalendars = new Map() }: Partial<Surroundings>): void {
    for (const [id, calendar] of holidayCalendars) registerHolidayCalendar(id, calendar)
    if (font) this.syncFont(font)
    if (locale) this.syncWorkerLocale(locale)
  }

  private syncWorkerLocale(locale: Locale): void {
    const store = localeStore.getState()
    if (this.hasTexts && store.locale === locale) return
    const timeout = new Promise<void>((resolve) => this.clock.setTimer(resolve, FONT_WAIT_MS))
    const fontsOrTimeout = Promise.race([this.fontsLoaded, timeout])
    this.redrawAfter(Promise.all([store.setLocale(locale), fontsOrTimeout]).then(() => (this.hasTexts = true)))
  }

  /**
   * The family is handed to `canvasFont` only when its files have loaded. A worker's canvas remembers what a font's name
   * stood for at its first use, so a frame drawn earlier would keep the fallback for good.
   */
  private syncFont({ family, files }: Surroundings['font']): void {
    const loads = files.filter(({ source }) => !this.fontSources.has(source)).map((file) => this.loadFont(file))
    this.fontsLoaded = Promise.all([this.fontsLoaded, ...loads]).then(() => provideUiFontFamily(() => family))
    this.redrawAfter(this.fontsLoaded)
  }

  private async loadFont({ family, source, weight, style }: FontFile): Promise<void> {
    this.fontSources.add(source)
    try {
      this.host.fonts.add(await new FontFace(family, source, { weight, style }).load())
    } catch (error) {
      log.warn('A font did not load, so the chart is drawn in a fallback.', error)
    }
  }

  private redrawAfter(load: Promise<unknown>): void {
    const redrawn = load.then(() => {
      forgetTextWidths()
      this.engine.invalidate()
      this.requestFrame()
    })
    this.loading = Promise.all([this.loading, redrawn]).then(() => undefined)
  }

  private requestFrame(): void {
    this.isReportDue = true
    this.scheduleFrame()
  }

  private scheduleFrame(): void {
    if (this.hasTexts) this.cancelFrame ??= this.clock.requestFrame(() => this.takeFrame())
  }

  /** A frame that is only there for the live bar's glide waits until the bar reaches other pixels. */
  private takeFrame(): void {
    if (this.isReportDue || !this.engine.isTailStill()) return this.drawFrame()
    this.cancelFrame = undefined
    this.scheduleFrame()
  }

  private drawFrame(): void {
    this.cancelFrame?.()
    this.cancelFrame = undefined
    const layout = this.engine.render()
    if (!layout) return
    // The frames of a glide move no label, and reporting each of them would keep the page's thread busy.
    if (this.isReportDue) this.host.post({ type: 'RENDER_COMPLETE', frameId: this.frameId, ...layout })
    this.isReportDue = false
    if (this.engine.continueMotion()) this.scheduleFrame()
  }

  /** A due frame is drawn at once, because a hidden tab gets no animation frames. */
  private serveCaptures(): void {
    if (this.isOutOfStep || this.frameId === 0) return
    for (; this.waitingCaptures > 0; this.waitingCaptures--) {
      this.loading
        .then(() => {
          if (this.cancelFrame) this.drawFrame()
          return this.engine.takePicture()
        })
        .then((picture) => this.host.post({ type: 'CAPTURED', picture }, [picture]))
        .catch(reportError)
    }
  }

  private async executeScript({ code, candles, config }: ScriptRequest): Promise<void> {
    try {
      const engine = await this.getWorkerScriptEngine()
      const startMs = this.clock.now()
      const result = engine.execute(code, new ChartBars(candles), config)
      this.host.post({ type: 'SCRIPT_RESULT', payload: { result, executionTime: this.clock.now() - startMs } })
    } catch (failure) {
      this.host.post({ type: 'SCRIPT_RESULT', payload: { result: null, error: messageOf(failure) } })
    }
  }

  private async getWorkerScriptEngine(): Promise<PineEngine> {
    const [{ PineEngine }, { createChanLunReplay }] = await Promise.all([
      import('#pine/engine/PineEngine.ts'),
      import('#analysis/chanlun/ChanLunReplay.ts'),
    ])
    return (this.scriptEngine ??= new PineEngine({ createChanLunReplay }))
  }
}
