/*
 * Tests how the page's audio is unlocked by user input, against a fake context that is as strict
 * as a browser. The fake counts tones and running outputs, `act` plays one user event, and `alert`
 * plays a sound and reports the counts. Fake timers let the waits for start and rest pass at once.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { canPlaySound, keepSoundReady, playAlertSound } from './alertSounds.ts'

let isInClick = false
let startDelayMs = 0
let toneCount = 0
let openOutputs = 0

/** Starts for the first time only in a click, as in Safari. Elsewhere `resume` waits for one. */
class StrictAudioContext {
  /**
   * Set by the first `resume` in a click. It outlasts `suspend`, so later starts need no click.
   */
  private isFree = false
  state = 'suspended'
  readonly currentTime = 0
  readonly destination = {}
  async resume(): Promise<void> {
    // Never settles, so the code under test has to get past it by its own time limit.
    if (!isInClick && !this.isFree) return new Promise(() => {})
    this.isFree = true
    if (startDelayMs > 0) await new Promise((resolve) => setTimeout(resolve, startDelayMs))
    // Two calls of `resume` that overlap open one output, so only the change to running counts.
    if (this.state !== 'running') openOutputs++
    this.state = 'running'
  }
  suspend(): void {
    this.state = 'suspended'
    openOutputs--
  }
  createOscillator() {
    toneCount++
    const connect = () => ({ connect })
    return { frequency: { setValueAtTime() {} }, connect, start() {}, stop() {} }
  }
  createGain() {
    const ramp = { setValueAtTime: () => ramp, linearRampToValueAtTime: () => ramp, exponentialRampToValueAtTime() {} }
    return { gain: ramp }
  }
}

beforeEach(() => {
  startDelayMs = toneCount = openOutputs = 0
  vi.useFakeTimers()
  vi.stubGlobal('window', new EventTarget())
  // Without `userActivation`, `canPlaySound` answers true until a context exists.
  vi.stubGlobal('navigator', {})
  vi.stubGlobal('AudioContext', StrictAudioContext)
  onTestFinished(() => {
    vi.unstubAllGlobals()
    vi.useRealTimers()
  })
})

async function act(type: string): Promise<void> {
  // True only while the listeners run. Whatever they do after an `await` is already outside the
  // click.
  isInClick = true
  window.dispatchEvent(new Event(type))
  isInClick = false
  await vi.runAllTimersAsync()
}

async function alert() {
  const sound = playAlertSound('beep', 1)
  // The timers must run before the sound is awaited, or its time limits would never pass.
  await vi.runAllTimersAsync()
  await sound
  return { canPlay: canPlaySound(), toneCount, openOutputs }
}

test.each([
  { name: 'the press of a mouse button', type: 'pointerdown' },
  { name: 'the end of a tap', type: 'pointerup' },
  { name: 'a key', type: 'keydown' },
])(
  'where only $name starts sound, the second one does, nothing sounds late, and no output stays open',
  async ({ type }) => {
    onTestFinished(keepSoundReady())
    await act(type)
    expect(await alert()).toEqual({ canPlay: false, toneCount: 0, openOutputs: 0 })
    await act(type)
    expect(await alert()).toEqual({ canPlay: true, toneCount: 2, openOutputs: 0 })
  },
)

test('an output that a busy computer opens late is closed again, and can play the next alert', async () => {
  onTestFinished(keepSoundReady())
  // Longer than the 2000 ms that `startAudio` waits, so the output opens after it has given up.
  startDelayMs = 5000
  await act('pointerdown')
  await act('pointerdown')
  startDelayMs = 0
  expect({ canPlay: canPlaySound(), openOutputs }).toEqual({ canPlay: true, openOutputs: 0 })
  expect(await alert()).toEqual({ canPlay: true, toneCount: 2, openOutputs: 0 })
})
