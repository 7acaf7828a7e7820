/*
 * Checks `planTurnSend` from outside: a test hands it a request and a state and compares the plan
 * that comes back, with no service involved. `stateOf` supplies a state in which a plain typed
 * question can be sent, so a case names only what differs from that. `plan` returns the plan with
 * its refusal readable, and `sent` builds on it for cases that must end in a send. Two tables hold
 * the refusals and the fields that a request carries. The tests after them cover saved requests,
 * fields from the registry and the size limit, and rely on the registry being emptied before each
 * test.
 */
import { beforeEach, expect, test } from 'vitest'
import { chartAgentRegistry, registerRequestExtra } from '#agent/registry/chartAgentRegistry.ts'
import { speak } from '#app/i18n/speak.testing.ts'
import type { AgentCapabilities } from '#packages/core/agent/AgentCapabilities.ts'
import { sampleContext, samplePicture, sampleRequest, sampleTurn } from '#packages/core/agent/samples.testing.ts'
import type { ClientResearchSnapshot } from '#packages/core/agent/clientResearch.ts'
import type { Mention } from '#packages/core/agent/TurnRequest.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { chartsOfTest } from './charts.testing.ts'
import { planTurnSend } from './planTurnSend.ts'
import { NO_ADDITIONS, type TurnSendRequest, type TurnSendState } from './TurnSendRequest.ts'

const features = { entries: true, structureAnalysis: true, structureTimeframes: true, replayCutoff: true }
/**
 * `pine_strategy` and `mark_key_levels` are left out on purpose. The first gives the case of a
 * mode that the service lacks. The second shows the order of the checks: those cases must be
 * refused for the chart or the replay before `refuseQuestion` looks at the mode. There is no
 * `imageInput` either, so a picture is refused unless a case adds it.
 */
const policy: AgentCapabilities = { enabled: true, allowedModes: ['auto', 'pine_run', 'pine_indicator'], features }

/**
 * `maxImages` is the highest count that passes: four pictures are sent, and five are refused
 * because 5 > 4.
 */
const imageInput = { enabled: true, maxImages: 4, maxImageBytes: 1000, mimeTypes: ['image/png'] }
/**
 * Vision is looked at only after `imageInput` is found enabled, so the case with this model has to
 * add `imageInput` as well.
 */
const blindModel = { id: 'small', displayName: 'Small', tier: 'own', vision: false }

beforeEach(async () => {
  // The expected reasons are pieces of the English texts, and `responseLanguage` is expected to be
  // "en".
  await speak('en')
  // Each test registers what it needs, and finds nothing that another has registered.
  const { requestExtras, clientResearch } = chartAgentRegistry
  // The registry is one object shared by the modules that import it, so its fields are swapped in
  // place and the object itself stays.
  Object.assign(chartAgentRegistry, { requestExtras: new Map(), clientResearch: undefined })
  // Vitest runs a function returned from `beforeEach` as the cleanup after the test, which puts
  // the former fields back.
  return () => void Object.assign(chartAgentRegistry, { requestExtras, clientResearch })
})

/**
 * The merge is shallow: a case that gives `charts`, `policy` or `additions` replaces the whole
 * value. The limits are part of the cases too: 401 characters are one too many, and 2000 bytes
 * hold a plain question but not the research snapshot below.
 */
function stateOf(changes: Partial<TurnSendState> = {}): TurnSendState {
  return {
    question: 'How does it stand?',
    additions: NO_ADDITIONS,
    hasUploads: false,
    charts: chartsOfTest(),
    policy,
    policyReady: true,
    inputLimits: { maxRequestBytes: 2000, maxQuestionChars: 400 },
    outdated: false,
    conversationId: null,
    unresolvedHere: false,
    skipClientResearch: false,
    thinking: 'off',
    ...changes,
  }
}

/**
 * Fills in the other additions, which the shallow merge of `stateOf` would otherwise lose.
 */
const adding = (changes: Partial<TurnSendState['additions']>) => ({ additions: { ...NO_ADDITIONS, ...changes } })

/** With a refusal's reason as the user reads it. */
function plan(request: TurnSendRequest = {}, state: Partial<TurnSendState> = {}) {
  const result = planTurnSend(request, stateOf(state))
  // `error` is a function that translates when it is called, so it is called here to give a text
  // that can be compared. A silent refusal has no `error` and passes unchanged.
  return result.kind === 'refused' && result.error ? { ...result, error: result.error() } : result
}

function sent(request: TurnSendRequest = {}, state: Partial<TurnSendState> = {}) {
  const result = plan(request, state)
  // Narrows the type for the callers, and puts the refusal with its reason into the failure
  // message.
  if (result.kind !== 'send') throw new Error(JSON.stringify(result))
  return result
}

const fourPictures = [1, 2, 3, 4].map(samplePicture)
const replaying = chartsOfTest({ chartState: () => ({ kind: 'replay', cutoffMs: 20, chartIndex: 0 }) })
const later = sampleTurn(undefined, { context: sampleContext({ replayCutoffMs: 30 }) })
const bank: Mention = { kind: 'instrument', id: 'cn.stock.szse.000001', name: 'the bank' }
/**
 * The check of a prepared question compares just these two fields with the chart, hence the cast.
 */
const bankSymbol = { code: '000001', instrumentId: bank.id } as StockInfo
/**
 * Without attachments, since a saved request with pictures is refused while the policy has no
 * `imageInput`.
 */
const recovery = sampleRequest({ question: 'Saved', attachments: undefined })

// The last column is a piece of the reason, or undefined for a silent refusal. The first check
// that applies decides, so a case must satisfy the checks that come before the one it is about.
test.each<[string, TurnSendRequest, Partial<TurnSendState>, string | undefined]>([
  ['an empty question', {}, { question: ' ' }, undefined],
  ['a question that is too long', {}, { question: 'x'.repeat(401) }, 'longer than 400'],
  ['a mode that the service lacks', {}, adding({ mode: 'pine_strategy' }), 'cannot do this'],
  ['a question before the service has told what it can do', {}, { policyReady: false }, undefined],
  ['a button before that', { direct: { mode: 'pine_run', source: later } }, { policyReady: false }, 'still connecting'],
  ['a question while another has no answer', {}, { unresolvedHere: true }, 'no answer yet'],
  ['an unfinished choice of bars', {}, { charts: chartsOfTest({ isSelectionPending: () => true }) }, undefined],
  ['bars that are gone', {}, { charts: chartsOfTest({ captureContext: () => undefined }) }, 'chosen bars'],
  [
    'a chart whose instrument is being looked up',
    {},
    { charts: chartsOfTest({ captureContext: () => null, isIdentityPending: () => true }) },
    'still loading',
  ],
  ['uploads that still run', {}, { hasUploads: true }, 'Wait for the images'],
  ['pictures that nobody can read', {}, adding({ attachments: [samplePicture(1)] }), 'cannot be sent'],
  [
    'pictures for a model without eyes',
    {},
    { ...adding({ attachments: [samplePicture(1)] }), policy: { ...policy, imageInput }, model: blindModel },
    'Small cannot read images',
  ],
  [
    'one picture too many',
    {},
    { ...adding({ attachments: [...fourPictures, samplePicture(5)] }), policy: { ...policy, imageInput } },
    'up to 4 images',
  ],
  [
    'a training drill',
    { recovery },
    { charts: chartsOfTest({ chartState: () => ({ kind: 'training' }) }) },
    'Training',
  ],
  ['a chart beside the replay', {}, { charts: { ...replaying, activeChartIndex: () => 1 } }, 'replayed pane'],
  ['a structure analysis of a replay', { oneClick: true }, { charts: replaying }, 'not available during replay'],
  [
    'an answer that knows more than the replay',
    { direct: { mode: 'mark_key_levels', source: later } },
    { charts: { ...replaying, isTurnUsable: () => false } },
    'current replay point',
  ],
  [
    'a prepared question about another instrument',
    {},
    { question: 'Why did it fall?', ...adding({ prefill: { prompt: 'Why did it fall?', targetSymbol: bankSymbol } }) },
    'chart has changed',
  ],
  [
    'the levels of another chart',
    { direct: { mode: 'pine_run', source: sampleTurn(undefined, { context: sampleContext({ interval: '1h' }) }) } },
    {},
    'chart has changed',
  ],
  [
    'levels in back-adjusted prices',
    {
      direct: {
        mode: 'mark_key_levels',
        source: sampleTurn(undefined, { context: sampleContext({ adjustment: 'hfq' }) }),
      },
    },
    {},
    'chart has changed',
  ],
  [
    'results that are not there',
    { followUp: 'Why?', research: { source: sampleTurn(), tools: ['SMC'] } },
    {},
    'no results',
  ],
  ['too much for one request', {}, { inputLimits: { maxRequestBytes: 100, maxQuestionChars: 400 } }, 'too large'],
])('%s is refused', (_name, request, state, reason) => {
  const result = plan(request, state)
  // A silent refusal must have no `error` at all, so the key is left out of the expectation.
  // `chartChanged` is expected only where a prepared question names its instrument.
  expect(result).toEqual({
    kind: 'refused',
    ...(reason && { error: expect.stringContaining(reason) }),
    ...(state.additions?.prefill && { chartChanged: { targetSymbol: bankSymbol } }),
  })
})

test('a typed question carries the chart, and each has a key of its own', () => {
  const { input, composerTurn } = sent()
  // Compares the whole input, so a field that slips into a plain question fails here.
  expect({ input, composerTurn }).toEqual({
    composerTurn: true,
    input: {
      idempotencyKey: expect.stringMatching(/^[\da-f-]{36}$/),
      mode: 'auto',
      question: 'How does it stand?',
      context: sampleContext(),
      thinking: 'off',
      clientVersion: expect.any(String),
      origin: 'typed',
      responseLanguage: 'en',
    },
  })
  // A saved turn pointer is matched to its request by this key, so two questions with the same key
  // could pick up each other's turn.
  expect(sent().input.idempotencyKey).not.toBe(input.idempotencyKey)
})

test('a saved request is sent as it was, whatever has changed since', () => {
  // The first three would each stop a new question, but their checks let a recovery pass.
  const state = { unresolvedHere: true, policyReady: false, outdated: true, charts: replaying, conversationId: 'other' }
  // `toBe` asks for the same object: the plan returns it before the chart is read or a request is
  // built, so key and context stay as saved.
  expect(sent({ recovery }, state).input).toBe(recovery)
})

const prefill = { prompt: 'Why did it fall?' }
/**
 * A repair needs both a source and at least one error. Without either, `pineFixFromEntry` returns
 * undefined and the question is asked as any other.
 */
const script = {
  kind: 'script' as const,
  script: { source: 'plot(x)', kind: 'indicator' },
  errors: [{ message: 'x?' }],
}
/**
 * The intent "fix" leads to a repair only while the prepared question is unchanged. With typed
 * words the same entry is sent with the intent "custom".
 */
const entry = { scene: 'script.errors', intent: 'fix', dispatch: 'fill' as const, route: 'ask' as const, data: script }

test.each<[string, TurnSendRequest, Partial<TurnSendState>, object]>([
  ['words that the user has typed', {}, {}, { origin: 'typed' }],
  ['a prepared question', {}, { question: 'Why did it fall? ', ...adding({ prefill }) }, { origin: 'prefill' }],
  [
    'one that the user has changed',
    {},
    { question: 'Why did it rise?', ...adding({ prefill }) },
    { origin: 'edited_prefill' },
  ],
  [
    'as many pictures as a question can have',
    {},
    { ...adding({ attachments: fourPictures }), policy: { ...policy, imageInput } },
    { attachments: fourPictures },
  ],
  ['a question below an answer', { followUp: 'And now?' }, {}, { origin: 'follow_up', question: 'And now?' }],
  [
    'a group of the watchlist',
    { checkup: { id: 'g1', name: 'Banks' } },
    {},
    { origin: 'checkup', checkupGroupId: 'g1' },
  ],
  [
    'a structure analysis of a named instrument',
    { oneClick: { selected: ['1d'], primary: '1d' }, oneClickEntry: { target: bank } },
    {},
    {
      preset: 'structure_analysis',
      presetTarget: { instrumentId: bank.id },
      mentions: [bank],
      structure: { primary: '1d' },
    },
  ],
  [
    'a name that is still in the question',
    {},
    { question: 'How is the bank?', ...adding({ mentions: [bank, { ...bank, id: 'x', name: 'the shop' }] }) },
    { mentions: [bank] },
  ],
  [
    'a script with faults',
    {},
    { question: prefill.prompt, ...adding({ prefill, entry }) },
    { mode: 'pine_indicator', origin: 'pine_fix', pineFix: { entryScript: true, errors: [{ message: 'x?' }] } },
  ],
  [
    'a question of its own about another screen, without its data during a replay',
    {},
    { charts: { ...replaying, captureContext: () => sampleContext({ replayCutoffMs: 20 }) }, ...adding({ entry }) },
    { entry: { scene: 'script.errors', intent: 'custom', dispatch: 'fill' } },
  ],
])('the request tells %s', (_name, request, state, expected) => {
  const { input } = sent(request, state)
  expect(input).toMatchObject(expected)
  // `toMatchObject` would overlook data left in the entry, so the entry is compared whole.
  if ('entry' in expected) expect(input.entry).toEqual(expected.entry)
})

test('other parts of the agent add their fields, but none that they do not own', () => {
  // Both extras give a `screenSpec`, and that of `b` must win. Its `mode` must not replace the one
  // that the plan has settled.
  registerRequestExtra('b', () => ({ screenSpec: { market: 'US' }, mode: 'pine_run' }))
  registerRequestExtra('a', () => ({ screenSpec: { market: 'HK' }, clientSettings: 1 }))
  expect(sent().input).toMatchObject({ screenSpec: { market: 'US' }, clientSettings: 1, mode: 'auto' })
  expect(sent({ oneClick: true }).input).not.toHaveProperty('screenSpec')
  expect(() => registerRequestExtra('a', () => ({}))).toThrow('chart-agent registry: request extra a registered twice')
})

/**
 * The long `engine` text makes the snapshot about 1500 bytes, too much beside a question under the
 * usual 2000 but not under 4000.
 */
const research: ClientResearchSnapshot = {
  chartId: 'chart-0',
  instrumentId: 'cn.stock.sse.600519',
  interval: '1d',
  capturedAtMs: 1,
  tools: [{ tool: 'SMC', state: 'open' }],
  results: [
    {
      kind: 'smc',
      engine: 'x'.repeat(1500),
      fromMs: 1,
      toMs: 2,
      barCount: 2,
      data: { trend: 'neutral', structureBreaks: [], orderBlocks: [], fairValueGaps: [], liquidity: [] },
    },
  ],
}

test('the results of the analyses go with a question when they fit, are wanted and are accepted', () => {
  chartAgentRegistry.clientResearch = () => research
  const roomy = { inputLimits: { maxRequestBytes: 4000, maxQuestionChars: 400 } }
  expect(sent({}, roomy).input.clientResearch).toEqual(research)
  // The snapshot is collected here too, but the request is then over 2000 bytes, and
  // `fitRequestToBudget` takes the snapshot away first.
  expect(sent().input).not.toHaveProperty('clientResearch')
  expect(sent({}, { ...roomy, ...adding({ off: new Set(['research']) }) }).input).not.toHaveProperty('clientResearch')
  const replayed = { ...replaying, captureContext: () => sampleContext({ replayCutoffMs: 20 }) }
  expect(sent({}, { ...roomy, charts: replayed }).input).not.toHaveProperty('clientResearch')
  // The plan reports the omission in `omitRejectedSnapshot`, which stays false when the user has
  // switched the research off.
  const omitted = sent({}, { ...roomy, skipClientResearch: true })
  expect(omitted).toMatchObject({
    omitRejectedSnapshot: true,
    input: expect.not.objectContaining({ clientResearch: research }),
  })

  // The answer's own action may have changed the timeframe before it opened the analysis.
  const source = sampleTurn(undefined, { context: sampleContext({ interval: '1h' }) })
  // The source has 1h and the chart 1d, yet this passes: the timeframe is compared only for
  // `pine_run`, which is refused for the same difference in the table above.
  const about = { followUp: 'Why?', research: { source, tools: ['SMC'] } }
  expect(sent(about, roomy).input).toMatchObject({ clientResearch: research, origin: 'research' })
  // Under the same 2000 bytes a typed question loses its snapshot and is sent. A question about
  // the results is not cut, so it is refused.
  expect(plan(about)).toMatchObject({ kind: 'refused', error: expect.stringContaining('too large') })
})
