import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { canPlaySound, keepSoundReady, playAlertSound } from './alertSounds.ts'

let isInClick = false
let toneCount = 0
let openOutputs = 0

/** Starts for the first time only in a click, as in Safari. Elsewhere `resume` waits for one. */
class StrictAudioContext {
  private isFree = false
  state = 'suspended'
  readonly currentTime = 0
  readonly destination = {}
  resume(): Promise<void> {
    if (!isInClick && !this.isFree) return new Promise(() => {})
    if (this.state !== 'running') openOutputs++
    this.isFree = true
    this.state = 'running'
    return Promise.resolve()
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

function act<Result>(action: () => Result): Result {
  isInClick = true
  const result = action()
  isInClick = false
  return result
}

beforeEach(() => {
  vi.useFakeTimers()
  vi.stubGlobal('window', new EventTarget())
  vi.stubGlobal('navigator', {})
  vi.stubGlobal('AudioContext', StrictAudioContext)
  onTestFinished(() => {
    vi.unstubAllGlobals()
    vi.useRealTimers()
  })
})

test('where sound starts only in a click, the second one starts it, nothing sounds late, and no output stays open', async () => {
  onTestFinished(keepSoundReady())
  const click = async () => {
    act(() => window.dispatchEvent(new Event('pointerdown')))
    await vi.runAllTimersAsync()
  }
  const alert = async () => {
    const sound = playAlertSound('beep', 1)
    await vi.runAllTimersAsync()
    await sound
    return { canPlay: canPlaySound(), toneCount, openOutputs }
  }
  await click()
  expect(await alert()).toEqual({ canPlay: false, toneCount: 0, openOutputs: 0 })
  await click()
  expect(await alert()).toEqual({ canPlay: true, toneCount: 2, openOutputs: 0 })
})
