/*
 * Covers the path of a spoken question: the hints sent along, the ids found for named instruments,
 * the "@" links put into the text, and the states of the recorder. The recorder tests replace the
 * microphone through recorderFactory, so they decide when it is granted, how long it ran and which
 * events it reports. Searches are replaced by a function that counts its calls.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { speak } from '#app/i18n/speak.testing.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { createGate } from '#services/page.testing.ts'
import { VoiceCaptureError, type VoiceRecordingOptions } from './capture/startVoiceRecording.ts'
import { linkInstrumentMentions, resolveVoiceInstruments, voiceHintsFrom } from './voiceMentions.ts'
import { VoiceRecorder, type VoiceRecorderOptions } from './VoiceRecorder.ts'

beforeEach(() => speak('en'))

/**
 * The next name is the beginning of this one, which gives the linking tests two candidates for the
 * same place.
 */
const MOUTAI = { name: '岚川酒业', instrumentId: 'cn.stock.sse.600519' }
const BANK = { name: '岚川', instrumentId: 'cn.stock.szse.000001' }
const APPLE = { name: 'Apple', instrumentId: 'us.stock.nasdaq.aapl' }

test.each([
  { name: 'the longer of two names in one place', text: '岚川酒业怎么样', linked: '@岚川酒业怎么样', count: 1 },
  { name: 'both names where both stand', text: '岚川和岚川酒业', linked: '@岚川和@岚川酒业', count: 2 },
  { name: 'a name with letters around it', text: '看岚川MACD', linked: '看@岚川 MACD', count: 1 },
  { name: 'no name that is a mention already', text: '@岚川', linked: '@岚川', count: 0 },
  { name: 'no part of a word', text: 'Pineapple or Apples', linked: 'Pineapple or Apples', count: 0 },
  { name: 'a name in a sentence', text: 'Is Apple up?', linked: 'Is @Apple up?', count: 1 },
])('a spoken question mentions $name', ({ text, linked, count }) => {
  // The shorter Chinese name is passed before the longer one, so the first case succeeds only if
  // the function orders them by length itself.
  const result = linkInstrumentMentions(text, [BANK, MOUTAI, APPLE])
  expect({ text: result.text, count: result.mentions.length }).toEqual({ text: linked, count })
})

const stockOf = (index: number) => ({ code: `${index}`, name: `Stock ${index}`, market: 'SH' }) as StockInfo

test('the hints begin with the chart, and a long watchlist leaves room for the others', () => {
  const { instruments, terms } = voiceHintsFrom({
    current: stockOf(3),
    watchlist: Array.from({ length: 200 }, (_, index) => stockOf(index)),
    recentInstruments: [APPLE],
    recentScripts: ['My script', 'x'.repeat(50)],
    indicatorTerms: ['MACD', 'macd'],
    drawingTerms: [' '],
  })
  const names = instruments.map(({ name }) => name)
  // "Stock 3" is in the watchlist too, but is skipped there without using up a place. That makes 1
  // for the chart, 80 watched and 1 recent, 82 names in all. Of the terms, "macd" falls to "MACD",
  // the blank one disappears and the 50 letters are cut to 32.
  expect({ first: names[0], watched: names.length - 2, last: names.at(-1), terms }).toEqual({
    first: 'Stock 3',
    watched: 80,
    last: 'Apple',
    terms: ['My script', 'x'.repeat(32), 'MACD'],
  })
})

test('an instrument without an id is looked for, at most three times', async () => {
  // The found stock bears the query as its name, so it passes the exact comparison that a search
  // result has to meet.
  const search = vi.fn(async (query: string) => [
    { ...stockOf(1), name: query, instrumentId: `id.${query}` } as StockInfo,
  ])
  const unknown = ['a', 'b', 'c', 'd'].map((name) => ({ name }))
  const resolved = await resolveVoiceInstruments([APPLE, ...unknown], [], search)
  // Apple brings its own id and costs no search; "d" would need a fourth one and is left out of
  // the result.
  expect({ ids: resolved.map(({ instrumentId }) => instrumentId), searches: search.mock.calls.length }).toEqual({
    ids: [APPLE.instrumentId, 'id.a', 'id.b', 'id.c'],
    searches: 3,
  })
})

/** A recorder whose microphone the test holds. */
function openRecorder(options: Partial<VoiceRecorderOptions<string>> = {}) {
  // Tests change `elapsedMs` to set the length of a recording, and use `options`, filled in once
  // the microphone is opened, to send levels or an interruption.
  const microphone = { cancelled: 0, elapsedMs: 2000, options: undefined as VoiceRecordingOptions | undefined }
  const results: string[] = []
  const recorder = new VoiceRecorder<string>({
    enabled: true,
    maxSeconds: 60,
    transcribe: async () => 'heard',
    onResult: (result) => results.push(result),
    // The error in the store becomes the class name of the failure, which tests can compare
    // without any translation.
    describeFailure: (failure) => (failure as Error).constructor.name,
    recorderFactory: async (given) => {
      microphone.options = given
      return {
        elapsedMs: microphone.elapsedMs,
        cancel: () => {
          microphone.cancelled++
        },
        stop: () => ({ blob: new Blob(), durationMs: microphone.elapsedMs }),
      }
    },
    ...options,
  })
  onTestFinished(() => recorder.dispose())
  return { recorder, microphone, results, state: () => recorder.store.getState().state }
}

test('a question is recorded and written down', async () => {
  const { recorder, microphone, results, state } = openRecorder()
  await recorder.start()
  microphone.options!.onLevel(0.5)
  microphone.options!.onLevel(0.2)
  // The properties are evaluated in order, so the two reads differ: the first returns the highest
  // level so far, 0.5 and not the later 0.2, and starts afresh; the second finds nothing new.
  expect({ state: state(), peak: recorder.meter.read().level, next: recorder.meter.read().level }).toEqual({
    state: 'recording',
    peak: 0.5,
    next: 0,
  })
  await recorder.finish()
  expect({ state: state(), results }).toEqual({ state: 'idle', results: ['heard'] })
})

test('a microphone that is granted too late is closed at once', async () => {
  const gate = createGate()
  const cancel = vi.fn()
  const recording = { elapsedMs: 0, cancel, stop: () => ({ blob: new Blob(), durationMs: 0 }) }
  const { recorder, state } = openRecorder({ recorderFactory: () => gate.wait().then(() => recording) })
  const starting = recorder.start()
  // Cancelled while the factory is still waiting at the gate, so the recording arrives when it is
  // no longer wanted and has to be closed on arrival.
  recorder.cancel()
  gate.release()
  await starting
  expect({ state: state(), cancelled: cancel.mock.calls.length }).toEqual({ state: 'idle', cancelled: 1 })
})

test.each([
  { name: 'a slip of the finger', elapsedMs: 100, error: 'EmptyRecording' },
  { name: 'a refused microphone', elapsedMs: 0, factory: true, error: 'VoiceCaptureError' },
])('$name ends with an error, and the next try begins anew', async ({ elapsedMs, factory, error }) => {
  const refuse = () => Promise.reject(new VoiceCaptureError('permission_denied'))
  const { recorder, microphone, state } = openRecorder(factory ? { recorderFactory: refuse } : {})
  microphone.elapsedMs = elapsedMs
  await recorder.start()
  // For the refused microphone the error is there already after start, and finish must leave it in
  // place. For the slip it is finish that finds 100 ms too short.
  await recorder.finish()
  expect(recorder.store.getState()).toEqual({ state: 'error', error })
  recorder.clearError()
  expect(state()).toBe('idle')
})

test('an unplugged microphone ends the recording, and so does a composer that is blocked', async () => {
  const { recorder, microphone, state } = openRecorder()
  await recorder.start()
  microphone.options!.onInterrupted()
  expect(state()).toBe('error')
  await recorder.start()
  recorder.configure({ enabled: false } as VoiceRecorderOptions<string>)
  // One cancellation comes from the interruption and one from the configuration that disables the
  // recorder. Only the first leaves an error behind.
  expect({ state: state(), cancelled: microphone.cancelled }).toEqual({ state: 'idle', cancelled: 2 })
})
