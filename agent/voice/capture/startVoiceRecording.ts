/*
 * Records the microphone into a mono WAV file. `startVoiceRecording` checks the browser, asks for
 * the stream and hands it to a `Capture`, which builds the audio graph. Blocks of samples then
 * arrive in `take`, which reports their level, brings them to the target rate and keeps them as
 * 16-bit chunks until `stop` encodes them. Whatever is opened is registered with the owner along
 * the way, so one `dispose` also releases a capture that opened only halfway.
 */
import { messageOf } from '#packages/core/logging/messageOf.ts'
import { listen } from '#packages/core/lifetime/listen.ts'
import { Owner } from '#packages/core/lifetime/Owner.ts'
import { SECOND_MS } from '#packages/core/markets/zones/days.ts'
import { createDownsampler, encodeWavPcm16, TARGET_RATE_HZ, toInt16 } from './pcm.ts'
import workletAddress from './pcm-capture.worklet.ts?worker&url'

/**
 * After this wait the script processor takes over, so a worklet that never loads can't block the
 * start.
 */
const WORKLET_TIMEOUT_MS = 3 * SECOND_MS
/**
 * At 16,000 Hz a block lasts 256 ms, at 48,000 Hz about 85 ms, and the level changes no more often
 * than that.
 */
const SCRIPT_BLOCK_FRAMES = 4096
/** Ordinary speech then moves the level through its whole range. */
const LEVEL_GAIN = 5

const PERMISSION_DENIED = ['NotAllowedError', 'SecurityError', 'PermissionDeniedError']
const NO_DEVICE = ['NotFoundError', 'DevicesNotFoundError', 'OverconstrainedError']

export type VoiceErrorKind = 'insecure_context' | 'unsupported' | 'permission_denied' | 'no_device' | 'failed'

/**
 * Callers can tell failures apart by `kind`, which also serves as the message when none is given.
 */
export class VoiceCaptureError extends Error {
  constructor(
    readonly kind: VoiceErrorKind,
    message?: string,
  ) {
    super(message ?? kind)
  }
}

export interface VoiceRecording {
  /** Of what has been captured so far. */
  readonly elapsedMs: number
  cancel(): void
  stop(): { blob: Blob; durationMs: number }
}

export interface VoiceRecordingOptions {
  /** Receives how loud it is, from 0 to 1, some times a second. */
  onLevel: (level: number) => void
  /** The microphone has gone. */
  onInterrupted: () => void
}

/** Rejects with a `VoiceCaptureError`. */
export async function startVoiceRecording(options: VoiceRecordingOptions): Promise<VoiceRecording> {
  // This check comes first because browsers hide `mediaDevices` on insecure pages, which would
  // otherwise be reported as unsupported.
  if (!globalThis.isSecureContext) throw new VoiceCaptureError('insecure_context')
  if (!navigator.mediaDevices?.getUserMedia || typeof AudioContext === 'undefined') {
    throw new VoiceCaptureError('unsupported')
  }
  const stream = await navigator.mediaDevices
    .getUserMedia({
      audio: { channelCount: 1, echoCancellation: true, noiseSuppression: true, autoGainControl: true },
    })
    .catch((failure: unknown) => {
      throw voiceErrorFromMedia(failure)
    })
  // From here on the capture owns the stream and stops its tracks.
  const capture = new Capture(stream, options)
  try {
    await capture.open()
    return capture
  } catch (failure) {
    // Without this the microphone would stay on after a failed opening.
    capture.dispose()
    throw failure instanceof VoiceCaptureError ? failure : new VoiceCaptureError('failed', messageOf(failure))
  }
}

export function voiceErrorFromMedia(failure: unknown): VoiceCaptureError {
  // A thrown value that is no error has no name to go by and ends as "failed".
  const name = failure instanceof Error || failure instanceof DOMException ? failure.name : ''
  if (PERMISSION_DENIED.includes(name)) return new VoiceCaptureError('permission_denied')
  if (NO_DEVICE.includes(name)) return new VoiceCaptureError('no_device')
  return new VoiceCaptureError('failed', messageOf(failure))
}

/** An open microphone. It is released with this. */
class Capture extends Owner implements VoiceRecording {
  private readonly chunks: Int16Array[] = []
  private sampleCount = 0
  private isStopped = false
  /**
   * Replaced in `open`, when the real rate of the context is known. Until then the ratio is 1.
   */
  private downsampler = createDownsampler(TARGET_RATE_HZ, TARGET_RATE_HZ)

  constructor(
    private readonly stream: MediaStream,
    private readonly options: VoiceRecordingOptions,
  ) {
    super()
    for (const track of stream.getTracks()) {
      this.own(() => track.stop())
      // A track that is stopped by `stop()` fires no "ended", so this reports only an end that
      // came from outside.
      this.own(listen(track, 'ended', () => this.interrupt()))
    }
  }

  get elapsedMs(): number {
    // Counted from the samples kept, not from a clock: 8,000 samples are 500 ms. It stands still
    // while no sound arrives.
    return (this.sampleCount / TARGET_RATE_HZ) * SECOND_MS
  }

  async open(): Promise<void> {
    const { context, source } = this.openContext()
    // A suspended context processes no sound, so no block would ever arrive.
    if (context.state === 'suspended') await context.resume()
    // The context may run at the device's rate, for example 48,000 Hz with a ratio of 3. This has
    // to be set before the source is connected and blocks come in.
    this.downsampler = createDownsampler(context.sampleRate, TARGET_RATE_HZ)
    const node = await this.openNode(context)
    // Zero gain keeps users from hearing their own voice.
    const silence = new GainNode(context, { gain: 0 })
    // The browser asks a node for sound only when it leads to the output.
    source.connect(node).connect(silence).connect(context.destination)
    this.own(() => [source, node, silence].forEach((part) => part.disconnect()))
  }

  cancel(): void {
    // Set before the release, so that a block still on its way is ignored by `take`.
    this.isStopped = true
    this.dispose()
  }

  stop(): { blob: Blob; durationMs: number } {
    // The remainder is kept before `cancel` sets the flag. A second `stop` adds nothing and
    // encodes the same chunks again.
    if (!this.isStopped) this.keep(this.downsampler.flush())
    this.cancel()
    return {
      blob: new Blob([encodeWavPcm16(this.chunks, TARGET_RATE_HZ)], { type: 'audio/wav' }),
      durationMs: this.elapsedMs,
    }
  }

  /** Some browsers refuse another rate than the device's, at the latest when the microphone is to join. */
  private openContext(): { context: AudioContext; source: MediaStreamAudioSourceNode } {
    try {
      // Creating the source belongs to the attempt too, since a mismatch of rates may show only
      // there.
      return this.openContextAt({ sampleRate: TARGET_RATE_HZ })
    } catch {
      return this.openContextAt({})
    }
  }

  private openContextAt(rate: AudioContextOptions) {
    const context = new AudioContext(rate)
    // Registered before the source is created, so the context is closed even if that throws.
    // Closing a closed context rejects, which doesn't matter here.
    this.own(() => void context.close().catch(() => {}))
    return { context, source: context.createMediaStreamSource(this.stream) }
  }

  private async openNode(context: AudioContext): Promise<AudioNode> {
    // A missing worklet API, a failed load and a timeout all lead to the older node.
    try {
      return await this.openWorklet(context)
    } catch {
      return this.openScriptProcessor(context)
    }
  }

  private async openWorklet(context: AudioContext): Promise<AudioNode> {
    const loading = context.audioWorklet.addModule(workletAddress)
    let timer: ReturnType<typeof setTimeout> | undefined
    const timeout = new Promise<never>((_, reject) => {
      timer = setTimeout(() => reject(new Error('The worklet did not load.')), WORKLET_TIMEOUT_MS)
    })
    // The timer is cleared whichever promise settles first. A module that loads after the timeout
    // is no longer waited for.
    await Promise.race([loading, timeout]).finally(() => clearTimeout(timer))
    // The name must equal the one that the worklet script registers, and it is known only once the
    // module has loaded.
    const node = new AudioWorkletNode(context, 'ks-pcm-capture', {
      numberOfInputs: 1,
      numberOfOutputs: 1,
      outputChannelCount: [1],
    })
    node.port.onmessage = ({ data }: MessageEvent<Float32Array>) => this.take(data)
    this.own(() => void (node.port.onmessage = null))
    return node
  }

  /** For browsers without worklets. */
  private openScriptProcessor(context: AudioContext): AudioNode {
    // `startVoiceRecording` passes this error on as it is, so its kind survives.
    if (typeof context.createScriptProcessor !== 'function') throw new VoiceCaptureError('unsupported')
    const node = context.createScriptProcessor(SCRIPT_BLOCK_FRAMES, 1, 1)
    node.onaudioprocess = ({ inputBuffer }) => this.take(inputBuffer.getChannelData(0).slice())
    this.own(() => void (node.onaudioprocess = null))
    return node
  }

  private take(samples: Float32Array): void {
    if (this.isStopped) return
    // Measured on the block as it came, before its rate is changed.
    this.options.onLevel(levelOf(samples))
    this.keep(this.downsampler.push(samples))
  }

  private keep(samples: Float32Array): void {
    this.chunks.push(toInt16(samples))
    this.sampleCount += samples.length
  }

  private interrupt(): void {
    // Several tracks may end, but the interruption is reported once, and not after a stop or
    // cancel.
    if (this.isStopped) return
    // The microphone is released before the callback runs.
    this.cancel()
    this.options.onInterrupted()
  }
}

function levelOf(samples: Float32Array): number {
  // The root of the mean square: a steady 0.1 gives 0.1 * 5 = 0.5, and from 0.2 on the level stays
  // at 1. An empty block would divide by zero, but the worklet posts none.
  const power = samples.reduce((sum, sample) => sum + sample * sample, 0) / samples.length
  return Math.min(1, Math.sqrt(power) * LEVEL_GAIN)
}
