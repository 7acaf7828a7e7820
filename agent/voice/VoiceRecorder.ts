import { createStore } from 'zustand/vanilla'
import { isAbortError } from '#packages/core/lifetime/abort.ts'
import { listen } from '#packages/core/lifetime/listen.ts'
import { Owner, releaseAll, type Release } from '#packages/core/lifetime/Owner.ts'
import { SECOND_MS } from '#packages/core/markets/zones/days.ts'
import {
  startVoiceRecording,
  VoiceCaptureError,
  type VoiceRecording,
  type VoiceRecordingOptions,
} from './capture/startVoiceRecording.ts'

/** A shorter one is a slip of the finger. */
const SHORTEST_MS = 400
/** A recording ends this much before its limit, since the timer may be late and the service is strict. */
const AUTO_FINISH_MARGIN_MS = 250
const AUTO_FINISH_CHECK_MS = 100

export type VoiceState = 'idle' | 'requesting' | 'recording' | 'processing' | 'error'

export interface VoiceRecorderOptions<Result> {
  /** False while no question can be written. It ends whatever runs. */
  enabled: boolean
  maxSeconds: number
  transcribe(audio: Blob, signal: AbortSignal): Promise<Result>
  onResult(result: Result): void
  /** What the user reads of a failure. Empty for nothing. */
  describeFailure(failure: unknown): string
  onFailure?(failure: unknown): void
  recorderFactory?(options: VoiceRecordingOptions): Promise<VoiceRecording>
}

/** Nothing was said long enough to be written down. */
export class EmptyRecording extends Error {}

/**
 * Takes a spoken question from the press of the button to its text. Each start, finish and cancel begins a new
 * generation, and whatever an older one still brings is dropped.
 */
export class VoiceRecorder<Result> extends Owner {
  readonly store = createStore<{ state: VoiceState; error: string }>(() => ({ state: 'idle', error: '' }))
  private generation = 0
  private recording: VoiceRecording | undefined
  private transcription: AbortController | undefined
  private autoFinish: ReturnType<typeof setInterval> | undefined
  private startedAt = 0
  private peak = 0

  /** What the recording bar shows. Each reading begins a new peak. */
  readonly meter = {
    read: (): { level: number; elapsedMs: number } => {
      const level = this.peak
      this.peak = 0
      return { level, elapsedMs: this.recording ? this.elapsedMs : 0 }
    },
  }

  constructor(private options: VoiceRecorderOptions<Result>) {
    super()
    this.own(() => this.cancel())
  }

  /** Called with every change of what surrounds the recorder. */
  configure(options: VoiceRecorderOptions<Result>): void {
    this.options = options
    const { state } = this.store.getState()
    if (!options.enabled && state !== 'idle' && state !== 'error') this.cancel()
  }

  /** Nobody is recorded who can't see it: the page is hidden, or the composer is out of view. */
  watch(element: Element): Release {
    const cancelCapture = () => {
      const { state } = this.store.getState()
      if (state === 'requesting' || state === 'recording') this.cancel()
    }
    const observer = new IntersectionObserver(([entry]) => {
      if (entry && !entry.isIntersecting) cancelCapture()
    })
    observer.observe(element)
    return releaseAll(
      () => observer.disconnect(),
      listen(document, 'visibilitychange', () => {
        if (document.hidden) cancelCapture()
      }),
    )
  }

  async start(): Promise<void> {
    const { state } = this.store.getState()
    if ((state !== 'idle' && state !== 'error') || !this.options.enabled) return
    const generation = ++this.generation
    this.peak = 0
    this.store.setState({ state: 'requesting', error: '' })
    try {
      const recording = await (this.options.recorderFactory ?? startVoiceRecording)({
        onLevel: (level) => void (this.peak = Math.max(this.peak, level)),
        onInterrupted: () => {
          if (generation === this.generation) this.fail(new VoiceCaptureError('failed'))
        },
      })
      // The user has given up while the browser asked for the microphone.
      if (generation !== this.generation) return recording.cancel()
      this.recording = recording
      this.startedAt = performance.now()
      this.store.setState({ state: 'recording' })
      this.autoFinish = setInterval(() => {
        const limitMs = this.options.maxSeconds * SECOND_MS - AUTO_FINISH_MARGIN_MS
        if (this.elapsedMs >= limitMs) void this.finish()
      }, AUTO_FINISH_CHECK_MS)
    } catch (failure) {
      if (generation === this.generation) this.fail(failure)
    }
  }

  async finish(): Promise<void> {
    const { recording } = this
    if (this.store.getState().state !== 'recording' || !recording) return
    const generation = ++this.generation
    this.dropRecording()
    this.store.setState({ state: 'processing' })
    const transcription = (this.transcription = new AbortController())
    try {
      const { blob, durationMs } = recording.stop()
      if (durationMs < SHORTEST_MS) throw new EmptyRecording()
      const result = await this.options.transcribe(blob, transcription.signal)
      if (generation !== this.generation) return
      this.store.setState({ state: 'idle' })
      this.options.onResult(result)
    } catch (failure) {
      if (generation === this.generation && !isAbortError(failure)) this.fail(failure)
    }
  }

  cancel(): void {
    this.generation++
    this.recording?.cancel()
    this.dropRecording()
    this.transcription?.abort()
    this.peak = 0
    if (this.store.getState().state !== 'idle') this.store.setState({ state: 'idle', error: '' })
  }

  clearError(): void {
    if (this.store.getState().state === 'error') this.store.setState({ state: 'idle', error: '' })
  }

  private get elapsedMs(): number {
    return Math.max(performance.now() - this.startedAt, this.recording?.elapsedMs ?? 0)
  }

  private dropRecording(): void {
    clearInterval(this.autoFinish)
    this.recording = undefined
  }

  private fail(failure: unknown): void {
    this.generation++
    this.recording?.cancel()
    this.dropRecording()
    const error = this.options.describeFailure(failure)
    this.store.setState({ state: error ? 'error' : 'idle', error })
    if (error) this.options.onFailure?.(failure)
  }
}
