import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { canPlaySound, keepSoundReady, playAlertSound } from './alertSounds.ts'

let isInClick = false
let toneCount = 0

/** Starts only in a click, as in Safari. Elsewhere `resume` waits for one. */
class StrictAudioContext {
  state = 'suspended'
  readonly currentTime = 0
  readonly destination = {}
  resume(): Promise<void> {
    if (!isInClick) return new Promise(() => {})
    this.state = 'running'
    return Promise.resolve()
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

test('where sound starts only in a click, the second one starts it, and nothing that came before sounds late', async () => {
  onTestFinished(keepSoundReady())
  const click = () => act(() => window.dispatchEvent(new Event('pointerdown')))
  const alert = async () => {
    const sound = playAlertSound('beep', 1)
    await vi.runAllTimersAsync()
    await sound
    return { canPlay: canPlaySound(), toneCount }
  }
  click()
  await vi.runAllTimersAsync()
  expect(await alert()).toEqual({ canPlay: false, toneCount: 0 })
  click()
  expect(await alert()).toEqual({ canPlay: true, toneCount: 2 })
})
