/*
 * Follows questions from a screen to the request that waits for the panel, through the real menu,
 * store and translations, and checks the names, keys and dates that questions are made of. The
 * expected texts are English, so the language is set before each test. A scene added to the table
 * for the tests keeps them independent of the wording of the other rows.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { speak } from '#app/i18n/speak.testing.ts'
import { normalizeEntryDate } from '#packages/core/agent/entryChecks.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { toastStore } from '#app/kit/toast/toastStore.ts'
import type { Mention } from '#packages/core/agent/TurnRequest.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { openChartAgent, consumeAgentRequest, getAgentRequest, queueAgentRequest } from './agentRequests.ts'
import { closeAskAiMenu, getAskAiMenuState, openAskAi, subscribeAskAiMenu } from './askAi.ts'
import { instrumentMentionFor } from './askedObjects.ts'
import { entryObjectKey, newsObjectKey } from './entryKeys.ts'
import { ASK_SCENES, presetQuestionText } from './askScenes.ts'
import { formatAskBarDate } from './askTexts.ts'

const BTC: Mention = { kind: 'instrument', id: 'global.crypto.btc-usdt', name: 'Bitcoin' }
/**
 * Stands before the instrument in a list of mentions, to show that a target is chosen by its kind
 * and not by its place.
 */
const PLAN: Mention = { kind: 'script', id: 's1', name: 'Plan' }

beforeEach(async () => {
  await speak('en')
  // The table is read at each call, so a row added now is found at once. "why" comes first and is
  // therefore also the answer to an unknown intent.
  ASK_SCENES['test.row'] = {
    labelKey: 'askAi.scene.any',
    subjectKey: 'chartAgent.entry.question.symbol',
    presets: [
      { intent: 'why', ask: 'chartAgent.entry.kind.news' },
      { intent: 'one_click', ask: '' },
    ],
    oneClick: 'target',
    opensMenu: true,
  }
  // Vitest runs the returned function after the test, which takes the row out again.
  return () => delete ASK_SCENES['test.row']
})

test('a question from another screen opens the panel and waits there, without half a character', () => {
  const opened = vi.fn()
  onTestFinished(eventBus.on('open-ai-panel', opened))
  // One more than a request may hold. All nine are the same object, so the comparison below shows
  // how many are kept, not which.
  const mentions = Array.from({ length: 9 }, () => BTC)
  // Each rocket takes two UTF-16 units, so a cut by units could leave half of one. The leading
  // space shows that trimming comes first: cut before that, only 1999 rockets would remain.
  openChartAgent({ kind: 'prefill', prompt: ` ${'🚀'.repeat(2001)}`, mentions, targetChartIndex: 0 })
  expect(opened).toHaveBeenCalledOnce()
  // The chart index 0 has to survive, though it is falsy: only undefined fields are left out.
  expect(getAgentRequest()).toEqual({
    kind: 'prefill',
    prompt: '🚀'.repeat(2000),
    mentions: mentions.slice(1),
    targetChartIndex: 0,
    requestedAt: expect.any(Number),
    userId: null,
  })
})

test('the newest question counts, and an empty one is none', () => {
  queueAgentRequest({ kind: 'ask', prompt: 'One', mentions: [] })
  const first = getAgentRequest()!
  queueAgentRequest({ kind: 'ask', prompt: 'Two', mentions: [] })
  // Trimmed to nothing, this is dropped before it can replace "Two".
  queueAgentRequest({ kind: 'ask', prompt: '  ', mentions: [] })
  // A request is recognised by identity. The first one was replaced, so taking it fails and leaves
  // the newer one waiting.
  expect({ tookFirst: consumeAgentRequest(first), waits: getAgentRequest() }).toMatchObject({
    tookFirst: false,
    waits: { prompt: 'Two' },
  })
})

// The rows differ only in the training flag, so that alone decides which reason is shown.
test.each([
  { replayTrainingMode: true, replayIndex: 3, says: /Agent is paused/ },
  { replayTrainingMode: false, replayIndex: 3, says: /not available during replay/ },
])('a one-click analysis waits for the live market: $says', ({ says, ...replay }) => {
  useAppStore.setState({ replayMode: true, ...replay })
  queueAgentRequest({ kind: 'one-click' })
  expect({ waits: getAgentRequest(), says: toastStore.getState().toasts.at(-1)?.title }).toEqual({
    waits: null,
    says: expect.stringMatching(says),
  })
})

test('a scene offers its questions in a menu, unless one is chosen already', () => {
  const [onDone, onMenu] = [vi.fn(), vi.fn()]
  onTestFinished(subscribeAskAiMenu(onMenu))
  const options = { scene: 'test.row', values: { symbol: 'BTC' }, mentions: [PLAN, BTC], onDone }
  openAskAi({ ...options, anchor: { x: 1, y: 2 } })
  expect(getAskAiMenuState()).toMatchObject({ scene: 'test.row', anchor: { x: 1, y: 2 }, values: { symbol: 'BTC' } })
  closeAskAiMenu()
  // Opening and closing each report a change. `onDone` stays silent, because no question was
  // handed on.
  expect({ changes: onMenu.mock.calls.length, done: onDone.mock.calls.length }).toEqual({ changes: 2, done: 0 })

  // A chosen intent skips the menu even though the row opens one, and "direct" makes the request
  // an "ask".
  openAskAi({ ...options, intent: 'why', dispatch: 'direct', data: { kind: 'news' }, object: 'news:1' })
  expect(getAgentRequest()).toMatchObject({
    kind: 'ask',
    prompt: 'BTC: News',
    entry: {
      scene: 'test.row',
      intent: 'why',
      dispatch: 'direct',
      route: 'ask',
      data: { kind: 'news' },
      key: 'news:1',
    },
  })
  // `openAskAi` passes no target of its own here. It comes from the entry's `presetTarget`, which
  // passes over the script and finds Bitcoin.
  openAskAi({ ...options, intent: 'one_click', data: { kind: 'news' } })
  expect(getAgentRequest()).toMatchObject({ kind: 'one-click', target: BTC, entry: { route: 'structure' } })
  // Needs a check of its own, since `toMatchObject` ignores extra properties.
  expect(getAgentRequest()!.entry).not.toHaveProperty('data')
  // Two, one for each question that went straight to the panel.
  expect({ menu: getAskAiMenuState(), done: onDone.mock.calls.length }).toEqual({ menu: null, done: 2 })
})

// In turn: the subject alone, the first preset as the fallback, and the analysis with its own text
// in place of the preset's.
test.each([
  { intent: 'custom', text: 'BTC: ' },
  { intent: 'unknown', text: 'BTC: News' },
  { intent: 'one_click', text: 'BTC: How is its trend structured?' },
])('the question of the intent "$intent"', ({ intent, text }) => {
  expect(presetQuestionText('test.row', intent, { symbol: 'BTC' }).text).toBe(text)
})

// 2024 is a leap year and 2023 is not, so the same day is accepted once and refused once. A time
// after the date is cut off, while a month or day of one digit is refused.
test.each([
  { date: '2024-02-29', is: '2024-02-29' },
  { date: ' 2024-02-29T10:00:00Z', is: '2024-02-29' },
  { date: '20240229', is: '2024-02-29' },
  { date: '2023-02-29', is: undefined },
  { date: '2024-2-9', is: undefined },
])('the date "$date" is told as $is', ({ date, is }) => {
  expect(normalizeEntryDate(date)).toBe(is)
})

test('an instrument has one key and one name for everybody who asks about it', () => {
  const stock: StockInfo = {
    code: 'AAPL',
    name: 'Qiaomo @ Software\n',
    market: 'US',
    type: 'stock',
    instrumentId: 'US.stock.aapl',
  }
  // The identifier is lowercased, so spellings that differ in case share one key. In the name, the
  // "@" and the spaces around it become a single space, and the line break at the end disappears.
  expect({
    key: entryObjectKey('stock-chart', stock.instrumentId),
    noKey: entryObjectKey('stock-chart', undefined),
    asked: instrumentMentionFor(stock),
    unknown: instrumentMentionFor({ ...stock, instrumentId: undefined }),
    news: newsObjectKey({ title: ' Up ', publishedAtMs: 5 }),
  }).toEqual({
    key: 'stock-chart:us.stock.aapl',
    noKey: undefined,
    asked: {
      label: 'Qiaomo Software',
      mentions: [{ kind: 'instrument', id: 'us.stock.aapl', name: 'Qiaomo Software' }],
    },
    unknown: undefined,
    news: 'news:5:up',
  })
})

// Midnight UTC on 2 March is 19:00 on 1 March in New York. Bars of a day or longer keep their own
// date, and only the hourly bar moves to the market's clock.
test.each([
  { timeframe: '1d', text: '2026-03-02' },
  { timeframe: '1q', text: '2026-03-02' },
  { timeframe: 'custom_3D', text: '2026-03-02' },
  { timeframe: '1h', text: '2026-03-01 19:00' },
])('a bar of "$timeframe" is dated as on the chart', ({ timeframe, text }) => {
  const share = { code: 'AAPL', market: 'US', type: 'stock', name: 'Sample' } as const
  expect(formatAskBarDate(Date.UTC(2026, 2, 2), share, timeframe)).toBe(text)
})
