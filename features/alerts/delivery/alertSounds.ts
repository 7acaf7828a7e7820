// How this device announces a hit, and the three sounds that it can make.
import { DEFAULT_ALERT_VOLUME } from '#packages/core/alerts/Alert.ts'
import { listen } from '#packages/core/lifetime/listen.ts'
import { releaseAll, type Release } from '#packages/core/lifetime/Owner.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { raceWithTimeout } from '#packages/core/lifetime/raceWithTimeout.ts'
import { Timer } from '#packages/core/lifetime/Timer.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { fieldsOf, isOneOf } from '#packages/core/records/readFields.ts'
import { readStoredJson, useStoredJson, writeStoredJson } from '#state/persistence/storedJson.ts'

const KEY = 'alert-sound-settings'
export const SOUND_TYPES = ['beep', 'chime', 'alarm'] as const
/** Leaves room for two tones that overlap. */
const FULL_GAIN = 0.4
/** An exponential ramp cannot reach 0. This is inaudible, so a tone neither starts nor ends with a click. */
const SILENT_GAIN = 0.0001
/** In seconds. A tone that is scheduled for the present moment loses the start of its ramp. */
const LEAD = 0.03

export type SoundType = (typeof SOUND_TYPES)[number]

export interface AlertSoundSettings {
  soundEnabled: boolean
  soundType: SoundType
  soundVolume: number
  desktopNotification: boolean
  trayFlash: boolean
}

/** The tones of a pattern begin `step` seconds apart, and each lasts `duration`. */
const PATTERNS: Record<SoundType, { wave: OscillatorType; hertz: number[]; step: number; duration: number }> = {
  beep: { wave: 'sine', hertz: [880, 880], step: 0.2, duration: 0.16 },
  chime: { wave: 'sine', hertz: [659, 784, 1047], step: 0.16, duration: 0.7 },
  alarm: { wave: 'triangle', hertz: [988, 740, 988, 740, 988, 740], step: 0.19, duration: 0.22 },
}

/** A hidden tab of Firefox gets no answer about its devices until it is shown. */
const MAX_DEVICES_WAIT_MS = 1000
/** A context starts within a second, or not before the next click. */
const MAX_START_WAIT_MS = 2000
/** Every sound is over by then. While a context runs, it keeps the device's sound output open, and so a computer awake. */
const REST_AFTER_MS = 3000

let audio: AudioContext | undefined
let opening: Promise<void> | undefined
/** The context has run once, after which the browser lets it start without a click. */
let mayStart = false
const rest = new Timer()
onStartFresh(() => {
  audio = opening = undefined
  mayStart = false
  rest.clear()
})

export function normalizeAlertSoundSettings(stored: unknown): AlertSoundSettings {
  const { soundEnabled, soundType, soundVolume: volume, desktopNotification, trayFlash } = fieldsOf(stored)
  return {
    soundEnabled: soundEnabled !== false,
    soundType: isOneOf(soundType, SOUND_TYPES) ? soundType : 'chime',
    soundVolume: isFiniteNumber(volume) && volume >= 0 && volume <= 1 ? volume : DEFAULT_ALERT_VOLUME,
    desktopNotification: desktopNotification !== false,
    trayFlash: trayFlash !== false,
  }
}

export function readAlertSoundSettings(): AlertSoundSettings {
  return normalizeAlertSoundSettings(readStoredJson(KEY))
}

/** Follows every update, and every change of user. */
export function useAlertSoundSettings(): AlertSoundSettings {
  return useStoredJson(KEY, normalizeAlertSoundSettings)
}

export function updateAlertSoundSettings(patch: Partial<AlertSoundSettings>): AlertSoundSettings {
  const settings = normalizeAlertSoundSettings({ ...readAlertSoundSettings(), ...patch })
  writeStoredJson(KEY, settings)
  return settings
}

/**
 * Opens the page's audio after the first click. Safari suspends a context that was made outside a click, and lets only a
 * later one start it.
 */
export function keepSoundReady(): Release {
  if (typeof AudioContext === 'undefined') return () => {}
  const wake = () => {
    if (!audio) void openAudio()
    else if (!mayStart) void startAudio(audio)
  }
  const listenFor = (type: string) => listen(window, type, wake, { capture: true, passive: true })
  // A mouse may start sound when its button goes down, and a finger only when it leaves the screen.
  return releaseAll(...['pointerdown', 'pointerup', 'keydown'].map(listenFor))
}

/** A browser plays nothing before the first click, and would play every tone that has waited at once after it. */
export function canPlaySound(): boolean {
  if (audio) return mayStart
  return typeof AudioContext !== 'undefined' && navigator.userActivation?.hasBeenActive !== false
}

/** Why a hit makes no sound in this tab, for the log. */
export function silenceReasonOf({ soundEnabled, soundVolume }: AlertSoundSettings): string | undefined {
  if (!soundEnabled) return 'sounds are switched off on this device'
  if (soundVolume <= 0) return 'the volume is 0'
  if (!canPlaySound()) return 'the browser plays nothing until the next click on the page'
  return undefined
}

/** Without a click that asks for it, nothing sounds while the browser holds the page's audio back. */
export async function playAlertSound(type: SoundType, volume: number, { isClicked = false } = {}): Promise<void> {
  if (volume <= 0 || typeof AudioContext === 'undefined') return
  // Safari starts sound only in the click itself, so this doesn't wait for the devices.
  if (isClicked) audio ??= new AudioContext()
  else if (canPlaySound()) await openAudio()
  else return
  const context = audio
  if (!context || !(await startAudio(context))) return
  const { wave, hertz, step, duration } = PATTERNS[type]
  hertz.forEach((frequency, index) =>
    playToneEnvelope(context, frequency, context.currentTime + LEAD + index * step, duration, volume * FULL_GAIN, wave),
  )
}

/**
 * The browser's part for sound starts with the first use, which takes some 500 ms. A new context would hold up the page
 * for all of that, but a question about the devices starts it in the background.
 */
function openAudio(): Promise<void> {
  return (opening ??= raceWithTimeout(navigator.mediaDevices?.enumerateDevices(), MAX_DEVICES_WAIT_MS)
    .catch(() => {})
    .then(() => startAudio((audio ??= new AudioContext())))
    .then(() => {}))
}

/** Resolves to whether sounds that begin now can be heard. */
async function startAudio(context: AudioContext): Promise<boolean> {
  rest.clear()
  // A busy computer may start the context when nobody waits any more, and its output must not stay open then either.
  const starting = context.resume().then(() => {
    mayStart = true
    rest.start(REST_AFTER_MS, () => void context.suspend())
  })
  await raceWithTimeout(starting, MAX_START_WAIT_MS)
  mayStart = context.state === 'running'
  return mayStart
}

/** Times are in seconds, on the context's clock. */
export function playToneEnvelope(
  context: BaseAudioContext,
  frequency: number,
  start: number,
  duration: number,
  peakGain: number,
  wave: OscillatorType = 'sine',
  attack = 0.01,
  release = 0.02,
): void {
  const oscillator = context.createOscillator()
  const stage = context.createGain()
  oscillator.type = wave
  oscillator.frequency.setValueAtTime(frequency, start)
  stage.gain
    .setValueAtTime(SILENT_GAIN, start)
    .linearRampToValueAtTime(peakGain, start + attack)
    .exponentialRampToValueAtTime(SILENT_GAIN, start + Math.max(attack + 0.01, duration - release))
  oscillator.connect(stage).connect(context.destination)
  oscillator.start(start)
  oscillator.stop(start + duration)
}
