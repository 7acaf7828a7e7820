/*
 * Drives a real `TurnController` against a simulated service and a simulated clock, and compares
 * what the user would see with what was requested. A scenario sets the answers of routes, opens a
 * panel for an account, acts on it, moves the clock on and then reads the store through `look` or
 * the status lines. The page, with its tab storage and its list of requests, is shared by the
 * panels of one test, so a second `openPanel` stands for a reload. Gates hold an answer back until
 * the test has acted in between. Because the clock stands still otherwise, nothing that waits for
 * a timer happens until the test advances it.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import type { AskEntry } from '#agent/asking/entry/AskAiOptions.ts'
import { frameText, sampleFrames, streamOf } from '#agent/service/agentStream.testing.ts'
import { refreshPolicy, useAgentPolicy } from '#agent/service/agentPolicy.ts'
import type { AskedCharts } from '#agent/sending/AskedCharts.ts'
import { chartsOfTest } from '#agent/sending/charts.testing.ts'
import { samplePicture, sampleRequest, sampleTurn, TURN_ID } from '#packages/core/agent/samples.testing.ts'
import type { Mention, TurnRequest } from '#packages/core/agent/TurnRequest.ts'
import type { ScreenSpec } from '#packages/core/screen/ScreenSpec.ts'
import { speak } from '#app/i18n/speak.testing.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { adoptCredentials, announceAuthIdentityChange, clearInMemoryCredentials } from '#services/auth/credentials.ts'
import { watchReachability } from '#services/http/reachability.ts'
import { createGate, noAnswer, openTestPage, refusal, success, type TestPage } from '#services/page.testing.ts'
import { composerStatusLines } from './composerStatusLines.ts'
import { TurnController } from './TurnController.ts'

const ASK = 'chart-agent/turns/stream'
/**
 * Carries no turn id, unlike the three routes below, so it can be asked before the first frame has
 * named the turn. Which of `STOP` and `CANCEL` was requested tells how far the turn had got.
 */
const STOP = 'chart-agent/turns/stop'
const EVENTS = `chart-agent/turns/${TURN_ID}/events`
const CANCEL = `chart-agent/turns/${TURN_ID}/cancel`
const TURN = `chart-agent/turns/${TURN_ID}`

let page: TestPage

// Gives each test a new page and a service that answers in full; a test overrides single routes
// afterwards. Animation frames become 16 ms timers, so the simulated clock drives them as well and
// the text that is written once a frame appears while `settle` runs.
beforeEach(async () => {
  page = await openTestPage()
  vi.useFakeTimers()
  vi.stubGlobal('requestAnimationFrame', (run: () => void) => setTimeout(run, 16))
  vi.stubGlobal('cancelAnimationFrame', clearTimeout)
  page.answer('chart-agent/capabilities', () => success({ enabled: true, allowedModes: ['auto'], features: {} }))
  page.answer(ASK, answerInFull)
})

/**
 * Builds the frames from the posted body, so that the answer fits the request that was really
 * sent, and not a fixed sample.
 */
const answerInFull = ({ body }: { body: unknown }) => streamOf(sampleFrames(body as TurnRequest).map(frameText))
/**
 * Runs the timers of the next 100 ms and lets promises go on in between. That is room for six
 * frames of 16 ms, but not for waits of a second or more, which the tests advance by themselves.
 */
const settle = () => vi.advanceTimersByTimeAsync(100)

/**
 * Changes the credentials and the store first and announces the change last, so that whoever
 * listens to the announcement already finds the new user in both places. Null signs out.
 */
function signIn(userId: string | null): void {
  if (userId) adoptCredentials(userId, 'token')
  else clearInMemoryCredentials()
  useAuthStore.setState({ isLoggedIn: userId !== null })
  announceAuthIdentityChange('test')
}

/** The page as it is after a reload, with what the tab has kept. */
async function openPanel(userId: string | null = 'ada', charts: Partial<AskedCharts> = {}) {
  // The account is set before the controller exists, because what the tab has kept is stored under
  // keys that end in the user's id, such as ":ada".
  signIn(userId)
  const controller = new TurnController(chartsOfTest(charts))
  // Tests that play a reload also dispose of the controller themselves, so `dispose` has to bear a
  // second call.
  onTestFinished(() => controller.dispose())
  controller.open()
  await settle()
  return controller
}

/**
 * Returns without waiting. What holds right after it is what the press itself did; for anything
 * that the service or the chart contributes, the caller has to settle first.
 */
function ask(controller: TurnController, question = 'How does it stand?'): void {
  controller.setQuestion(question)
  controller.submitTurn()
}

/** What the user sees. */
function look({ store }: TurnController) {
  // The last three keys are present only when there is something to tell. A comparison with
  // `toEqual` therefore also proves that there is no error, no search and no stop before the
  // start, whereas `toMatchObject` leaves them open.
  const { conversation, question, isPending, unresolved, error, recovery, isStoppedBeforeStart } = store.getState()
  return {
    answers: conversation.turns.map((turn) => turn.question),
    question,
    state: isPending ? 'pending' : unresolved ? 'unresolved' : 'settled',
    ...(error && { error: error.text() }),
    ...(recovery.phase !== 'idle' && { recovery: recovery.phase }),
    ...(isStoppedBeforeStart && { isStoppedBeforeStart }),
  }
}

/**
 * The two usual outcomes: the turn is in the conversation and the composer is empty, or no turn
 * exists and the question is back in the composer.
 */
const ANSWERED = { answers: ['How does it stand?'], question: '', state: 'settled' }
const IN_COMPOSER = { answers: [], question: 'How does it stand?', state: 'settled' }

test('a question is answered, and the conversation is there again after a reload', async () => {
  const controller = await openPanel()
  ask(controller)
  expect(look(controller)).toMatchObject({ question: '', state: 'pending' })
  await settle()
  expect(look(controller)).toEqual(ANSWERED)

  // The second panel has to read the conversation from this route. The count of one below shows
  // that it didn't get the answer by asking again.
  page.answer('chart-agent/conversations/conversation-1', () => success({ title: '', turns: [sampleTurn()] }))
  expect(look(await openPanel())).toEqual(ANSWERED)
  expect(page.routes.filter((route) => route === ASK)).toHaveLength(1)
})

test.each([
  ['before the service has named the turn', 0],
  ['while the answer is written', 4],
])('a reload %s ends with one answer', async (_name, frameCount) => {
  // With 0 frames the stream opens and says nothing, so the panel has no turn id when it is left;
  // with 4 it has begun to write. In both cases the stream stays open, and the reload is what ends
  // it.
  const texts = sampleFrames().slice(0, frameCount).map(frameText)
  page.answer(ASK, () => streamOf(texts, { staysOpen: true }))
  const left = await openPanel()
  ask(left)
  await settle()
  left.dispose()
  page.answer(ASK, answerInFull)

  const controller = await openPanel()
  expect(look(controller)).toEqual(ANSWERED)
  const posts = page.requests.filter(({ route }) => route === ASK)
  expect(posts).toHaveLength(2)
  // The bodies are equal as a whole, the idempotency key included. The second post thus repeats
  // the first one and doesn't ask a new question.
  expect(posts[1]!.body).toEqual(posts[0]!.body)
})

test('a conversation that went on in another browser is read again on return', async () => {
  // Stubbed before the panel opens, since the controller must find this document when it begins to
  // listen. A plain `EventTarget` has no `hidden`, which reads as undefined and so counts as
  // visible.
  const document = new EventTarget()
  vi.stubGlobal('document', document)
  const controller = await openPanel()
  ask(controller)
  await settle()
  const { id, turns } = controller.store.getState().conversation
  const later = { ...turns[0]!, id: crypto.randomUUID(), question: 'And now?' }
  page.answer(`chart-agent/conversations/${id}`, () => success({ title: 'T', turns: [...turns, later] }))
  document.dispatchEvent(new Event('visibilitychange'))
  await settle()
  expect(look(controller).answers).toEqual(['How does it stand?', 'And now?'])
  const readings = () => page.routes.filter((route) => route.endsWith(id!)).length
  const before = readings()
  // About 50 seconds after the first return, another one causes no reading. Ten seconds later,
  // just past a minute from the first, exactly one follows without a new event, and then none for
  // 200 seconds.
  await vi.advanceTimersByTimeAsync(50_000)
  document.dispatchEvent(new Event('visibilitychange'))
  await settle()
  expect(readings()).toBe(before)
  // A return that came too soon is made up for, and so is an answer that was still being written.
  await vi.advanceTimersByTimeAsync(10_000)
  expect(readings()).toBe(before + 1)
  await vi.advanceTimersByTimeAsync(200_000)
  expect(readings()).toBe(before + 1)
  // After that long rest a single return leads to two readings within 200 seconds, which makes
  // three since `before` was taken.
  document.dispatchEvent(new Event('visibilitychange'))
  await vi.advanceTimersByTimeAsync(200_000)
  expect(readings()).toBe(before + 3)
})

test('what is typed while a first answer is written stays in its conversation alone', async () => {
  const gate = createGate()
  page.answer(ASK, (request) => gate.wait().then(() => answerInFull(request)))
  const controller = await openPanel()
  ask(controller)
  // The text is typed while the conversation has no id yet. When the answer gives it one, the
  // draft must move along with it; otherwise `newConversation` below would show "And next?" again.
  controller.setQuestion('And next?')
  await vi.advanceTimersByTimeAsync(1000)
  gate.release()
  await settle()
  expect(look(controller)).toEqual({ ...ANSWERED, question: 'And next?' })
  controller.newConversation()
  expect(look(controller)).toMatchObject({ answers: [], question: '' })
})

test('what is typed while the chart is still loading belongs to the next question', async () => {
  const gate = createGate()
  const controller = await openPanel('ada', { prepare: () => gate.wait() })
  ask(controller)
  controller.setQuestion('And next?')
  expect(look(controller)).toMatchObject({ question: 'And next?', state: 'pending' })
  // Nothing has been sent while the chart is being prepared, so the stop takes effect within the
  // call and needs no settling. The early question returns in front of the newer text, with a line
  // break between them.
  controller.stopTurn()
  expect(look(controller)).toMatchObject({ question: 'How does it stand?\nAnd next?', state: 'settled' })

  ask(controller)
  controller.setQuestion('And next?')
  // The gate also ends the wait of the question that was stopped above. That one must not be sent
  // any more: `ANSWERED` has a single turn, and the text typed last is still in the composer.
  gate.release()
  await settle()
  expect(look(controller)).toEqual({ ...ANSWERED, question: 'And next?' })
})

test('the question of a button is shown while the chart loads, sent once, and not for the next user', async () => {
  const gate = createGate()
  const controller = await openPanel('ada', { prepare: () => gate.wait() })
  controller.setQuestion('My own')
  // A follow-up carries its own text and leaves the composer alone, which is why "My own" is there
  // before, during and after the turn. The second press comes while the first still waits and must
  // not add a request.
  const press = () => controller.submitTurn({ followUp: 'How does it stand?' })
  press()
  press()
  expect(controller.store.getState()).toMatchObject({
    isPending: true,
    question: 'My own',
    live: { question: 'How does it stand?' },
  })
  gate.release()
  await settle()
  expect(look(controller)).toEqual({ ...ANSWERED, question: 'My own' })

  const second = createGate()
  const other = await openPanel('ada', { prepare: () => second.wait() })
  other.submitTurn({ followUp: 'How does it stand?' })
  // The user changes while the question of the button waits for the chart. The count below covers
  // both halves of the test: one request from the first panel and none from the second, although
  // its chart becomes ready.
  signIn('bob')
  second.release()
  await settle()
  expect(page.routes.filter((route) => route === ASK)).toHaveLength(1)
})

test('a question that is asked while the panel still connects is sent once it has', async () => {
  const connecting = createGate()
  const policy = { enabled: true, allowedModes: ['auto'], features: {} }
  // Replaced before the panel opens, so that `openPanel` returns with the capabilities still
  // unanswered. The question is shown as pending although no request can have gone out for it.
  page.answer('chart-agent/capabilities', () => connecting.wait().then(() => success(policy)))
  const controller = await openPanel()
  ask(controller)
  await settle()
  expect(look(controller)).toMatchObject({ question: '', state: 'pending' })
  connecting.release()
  await settle()
  expect(look(controller)).toEqual(ANSWERED)
})

test('a question that is asked while the conversation opens after a reload is sent in it', async () => {
  const opening = createGate()
  // Has an id of its own, so that the new answer is added behind it and doesn't count as the same
  // turn.
  const earlier = { ...sampleTurn(), id: 'earlier', question: 'And before?' }
  page.tabStorage.setItem('kestrune-chart-agent-conversation:ada', 'conversation-1')
  page.answer('chart-agent/conversations/conversation-1', () =>
    opening.wait().then(() => success({ title: '', turns: [earlier] })),
  )
  const controller = await openPanel()
  ask(controller)
  await settle()
  opening.release()
  await settle()
  expect(look(controller)).toEqual({ ...ANSWERED, answers: ['And before?', 'How does it stand?'] })
})

test('a question keeps its conditions while it waits for the chart, and when it returns to the composer', async () => {
  const features = { stockScreen: true }
  page.answer('chart-agent/capabilities', () => success({ enabled: true, allowedModes: ['auto'], features }))
  const gate = createGate()
  const controller = await openPanel('ada', { prepare: () => gate.wait() })
  const screenSpec: ScreenSpec = { where: { field: 'price', value: 5 } }
  const conditions = () => controller.store.getState().additions.screenSpec
  // Makes the conditions pass through two stages: first the wait for the chart, then a request
  // without an outcome. They leave the composer with the question and come back with it when the
  // user stops waiting.
  page.answer(ASK, noAnswer)
  controller.setScreenSpec(screenSpec)
  ask(controller)
  gate.release()
  await settle()
  expect(conditions()).toBeUndefined()
  press(controller, 'Stop waiting')
  expect(conditions()).toEqual(screenSpec)

  page.answer(ASK, answerInFull)
  controller.submitTurn()
  await settle()
  const asked = page.requests.filter(({ route }) => route === ASK)
  // Two equal entries show that the conditions went out the first time and again after their
  // return, although `setScreenSpec` was called just once.
  expect(asked.map(({ body }) => (body as TurnRequest).screenSpec)).toEqual([screenSpec, screenSpec])
})

test('a conversation that was deleted elsewhere leaves the list when it is opened', async () => {
  const listed = { conversationId: 'gone', title: 'Old', latestTurnAt: '2026-01-05T00:00:00Z', turnCount: 1 }
  page.answer('chart-agent/conversations', () => success({ items: [listed] }))
  page.answer('chart-agent/conversations/gone', () => refusal(404, 'CHART_AGENT_CONVERSATION_NOT_FOUND'))
  const controller = await openPanel()
  const countListed = () => controller.history.store.getState().conversations.length
  await controller.history.loadConversationGroup('all')
  expect(countListed()).toBe(1)
  await controller.loadConversation('gone')
  expect(countListed()).toBe(0)
})

test('a draft belongs to its user', async () => {
  const controller = await openPanel()
  const questionOf = async (userId: string) => {
    signIn(userId)
    await settle()
    return look(controller).question
  }
  controller.setQuestion('Half a question')
  // The properties are evaluated in the order in which they are written: first ben signs in and
  // finds an empty composer, then ada returns and finds her draft. Swapped, the test would no
  // longer leave her account before it looks.
  expect({ ben: await questionOf('ben'), ada: await questionOf('ada') }).toEqual({ ben: '', ada: 'Half a question' })
})

test('a mention that was edited is one again after an undo, and still one after a reload', async () => {
  const apple: Mention = { kind: 'instrument', id: 'us.stock.aapl', name: 'Apple' }
  const mentionsIn = (controller: TurnController) => controller.store.getState().additions.mentions
  const controller = await openPanel()
  controller.setQuestion('Is @Apple up?', [apple])
  controller.setQuestion('Is @Appl up?')
  expect(mentionsIn(controller)).toEqual([])
  controller.setQuestion('Is @Apple up?')
  expect(mentionsIn(controller)).toEqual([apple])
  // Disposed of at once after typing, with no time advanced. The mention must therefore be stored
  // by the time `dispose` returns.
  controller.dispose()
  expect(mentionsIn(await openPanel())).toEqual([apple])
})

test('an answer that is found after a reload brings the conversation that could not be opened', async () => {
  const first = { ...sampleTurn(), id: 'first', question: 'And before?' }
  const route = 'chart-agent/conversations/conversation-1'
  page.tabStorage.setItem('kestrune-chart-agent-conversation:ada', 'conversation-1')
  page.tabStorage.setItem(
    'kestrune-chart-agent-request:ada',
    JSON.stringify(sampleRequest({ conversationId: 'conversation-1' })),
  )
  page.answer(route, () => refusal(500, 'INTERNAL_ERROR'))
  // The conversation becomes readable only when the repeated question arrives. Its earlier turn
  // can thus be shown only if the panel reads the conversation anew after that, instead of adding
  // the found answer to an empty one.
  page.answer(ASK, (request) => {
    page.answer(route, () => success({ title: '', turns: [first, sampleTurn()] }))
    return answerInFull(request)
  })
  const { answers, state } = look(await openPanel())
  expect({ answers, state }).toEqual({ answers: ['And before?', 'How does it stand?'], state: 'settled' })
})

test('a conversation that could not be opened is tried again', async () => {
  const route = 'chart-agent/conversations/conversation-1'
  page.tabStorage.setItem('kestrune-chart-agent-conversation:ada', 'conversation-1')
  page.answer(route, () => refusal(500, 'INTERNAL_ERROR'))
  const controller = await openPanel()
  page.answer(route, () => success({ title: '', turns: [sampleTurn()] }))
  press(controller, 'Try again')
  await settle()
  // The lines are compared as well, because the notice and its button must go away once the
  // conversation has been opened.
  expect({ ...look(controller), lines: linesOf(controller) }).toEqual({ ...ANSWERED, lines: [] })
})

test('a lost line is followed by a search that finds the answer', async () => {
  // Three answers together lead to the search: the stream breaks after the turn was named, its
  // events can't be resumed, and the turn itself is reported as still in progress.
  page.answer(ASK, () => streamOf(sampleFrames().slice(0, 4).map(frameText), { breaks: true }))
  page.answer(EVENTS, noAnswer)
  page.answer(TURN, () => refusal(409, 'CHART_AGENT_IN_PROGRESS'))
  const controller = await openPanel()
  ask(controller)
  await settle()
  expect(look(controller)).toEqual({ answers: [], question: '', state: 'unresolved', recovery: 'polling' })

  page.document.hidden = true
  await vi.advanceTimersByTimeAsync(60_000)
  // Marks where the requests stand after a minute in a hidden page. What is sliced off from here
  // on was asked after the page came back, and 100 ms are enough for it, so the return itself sets
  // the search going.
  const requests = page.requests.length
  page.answer(TURN, () => success(sampleTurn()))
  page.document.hidden = false
  page.document.dispatchEvent(new Event('visibilitychange'))
  await settle()
  expect(look(controller)).toEqual(ANSWERED)
  expect(page.routes.slice(requests)).toContain(TURN)
})

test.each([
  ['a refusal', () => refusal(409, 'CHART_AGENT_CONVERSATION_BUSY')],
  ['a turn that failed', () => refusal(409, 'CHART_AGENT_RETRY_NEW_KEY')],
])('%s puts the question back in front of what was typed meanwhile', async (_name, answer) => {
  const gate = createGate()
  page.answer(ASK, () => gate.wait().then(answer))
  const controller = await openPanel()
  ask(controller)
  await settle()
  controller.setQuestion('And the volume?')
  gate.release()
  await settle()
  const question = 'How does it stand?\nAnd the volume?'
  expect(look(controller)).toMatchObject({ answers: [], question, state: 'settled', error: expect.any(String) })
  // Nothing is left in the tab's storage, so a reload at this moment would find no request to send
  // again.
  expect(page.tabStorage.entries.size).toBe(0)
})

const stopped = (request = sampleRequest()) => sampleTurn(request, { status: 'cancelled', stopped: true })

test.each([
  ['the turn had not begun', () => success({ started: false }), { ...IN_COMPOSER, isStoppedBeforeStart: true }],
  ['the turn had begun', () => success({ started: true, turn: stopped() }), ANSWERED],
])('a stop before the first frame, when %s', async (_name, answer, expected) => {
  // An answer that stays out keeps the turn without a name, so the stop has to go through `STOP`.
  // The reply to it decides: not started brings the question back, started brings the stopped turn
  // into the conversation.
  page.answer(ASK, () => new Promise<never>(() => {}))
  page.answer(STOP, answer)
  const controller = await openPanel()
  ask(controller)
  await settle()
  controller.stopTurn()
  // Pressed a second time while the first stop is under way; the count below allows one request
  // for both.
  controller.stopTurn()
  await settle()
  expect(look(controller)).toEqual(expected)
  expect(page.routes.filter((route) => route === STOP)).toHaveLength(1)
})

test('a stop that comes too late for the first frame leaves the answer to be found when the line breaks', async () => {
  const gate = createGate()
  const begun = () => streamOf(sampleFrames().slice(0, 4).map(frameText), { breaks: true })
  page.answer(ASK, () => gate.wait().then(begun))
  page.answer(STOP, () => refusal(409, 'CHART_AGENT_ACTION_CONFLICT'))
  page.answer(EVENTS, noAnswer)
  page.answer(TURN, () => success(sampleTurn()))
  const controller = await openPanel()
  ask(controller)
  await settle()
  controller.stopTurn()
  await settle()
  // The stop has already been refused when the first frames arrive. The refusal must not have
  // given the question up: the stream is still followed, breaks, and the search then gets the
  // finished turn from `TURN`. The 5 seconds leave time for the attempts in between.
  gate.release()
  await vi.advanceTimersByTimeAsync(5000)
  expect(look(controller)).toEqual(ANSWERED)
})

test.each<[string, () => Response, object]>([
  ['keeps what was written', () => success(stopped()), ANSWERED],
  ['that comes too late brings the whole answer', () => refusal(409, 'CHART_AGENT_ACTION_CONFLICT'), ANSWERED],
  ['that does not get through is tried again, and then the answer is looked for', noAnswer, ANSWERED],
])('a stop %s', async (_name, cancelled, expected) => {
  page.answer(ASK, () => streamOf(sampleFrames().slice(0, 4).map(frameText), { staysOpen: true }))
  page.answer(CANCEL, cancelled)
  // Serves the two cases in which the cancel brings no turn, because it was refused or not
  // answered. In the first case the turn comes with the reply to the cancel.
  page.answer(TURN, () => success(sampleTurn()))
  const controller = await openPanel()
  ask(controller)
  await settle()
  controller.stopTurn()
  // Checked before any time passes: the text of the four frames takes the answer's place within
  // the call, while the service has yet to confirm the stop.
  expect(controller.store.getState().stoppedDraft).toEqual({ text: '涨', settling: true })
  await vi.advanceTimersByTimeAsync(5000)
  expect(look(controller)).toEqual(expected)
})

test('nothing of one account reaches another, and a guest keeps what they have typed', async () => {
  const gate = createGate()
  page.answer(ASK, (request) => gate.wait().then(() => answerInFull(request)))
  const controller = await openPanel(null)
  ask(controller)
  // A guest's question isn't sent and doesn't leave the composer. After the sign-in it is still
  // there, so a plain `submitTurn` is enough.
  expect(look(controller)).toMatchObject({ question: 'How does it stand?', error: 'Sign in to ask the Agent' })
  signIn('ada')
  await settle()
  expect(look(controller).question).toBe('How does it stand?')
  controller.submitTurn()
  await settle()
  controller.setQuestion('Half a question')

  signIn('bob')
  // The answer to ada's question is let go while bob is signed in. It must not show up in his
  // panel, and neither may her draft.
  gate.release()
  await settle()
  expect(look(controller)).toEqual({ answers: [], question: '', state: 'settled' })

  signIn('ada')
  await settle()
  expect(look(controller)).toEqual({ ...ANSWERED, question: 'Half a question' })
})

test('each conversation keeps the question that was begun in it, also through a reload', async () => {
  page.answer('chart-agent/conversations/other', () => success({ id: 'other', title: 'Other', turns: [] }))
  const controller = await openPanel()
  controller.setQuestion('A new one')
  await controller.loadConversation('other')
  expect(look(controller).question).toBe('')
  controller.setQuestion('Half')
  controller.newConversation()
  expect(look(controller).question).toBe('A new one')
  await controller.loadConversation('other')
  // The first panel isn't disposed of here, unlike in other reloads, so both drafts have to be in
  // the tab's storage by the end of this second without that help. The reload opens "other" by
  // itself, as the conversation that was shown last.
  await vi.advanceTimersByTimeAsync(1000)

  const reloaded = await openPanel()
  expect(look(reloaded).question).toBe('Half')
  reloaded.newConversation()
  expect(look(reloaded).question).toBe('A new one')
})

test('a conversation has the same key when it is shown again, so that chosen bars stay with their question', async () => {
  const other = { id: 'other', title: 'Other', turns: [sampleTurn()] }
  page.answer('chart-agent/conversations/other', () => success(other))
  page.answer('chart-agent/conversations/conversation-1', () => success({ title: '', turns: [sampleTurn()] }))
  const controller = await openPanel()
  const { key } = controller.store.getState().conversation
  const keyNow = () => controller.store.getState().conversation.key
  await controller.loadConversation('other')
  // No question was asked in the first conversation, so going back to a new one shows that same
  // one again, with its key. Once it has been asked something, `newConversation` starts another
  // with a key of its own.
  controller.newConversation()
  expect(keyNow()).toBe(key)

  ask(controller)
  await settle()
  controller.newConversation()
  expect(keyNow()).not.toBe(key)
  await controller.loadConversation('conversation-1')
  // By now the conversation is opened by the id that the service gave it, and yet it has the key
  // from before it had one. The link between id and key must outlast the time in which it isn't
  // shown.
  expect(keyNow()).toBe(key)
})

test('a question that was begun in a project is still in it after a reload', async () => {
  const controller = await openPanel()
  controller.newConversation('project-1')
  controller.setQuestion('Half a question')
  controller.dispose()
  const reloaded = await openPanel()
  reloaded.submitTurn()
  await settle()
  const asked = page.requests.find(({ route }) => route === ASK)?.body
  expect(asked).toMatchObject({ question: 'Half a question', projectId: 'project-1' })
})

test.each(['CHART_AGENT_CONVERSATION_NOT_FOUND', 'CHART_AGENT_MODEL_INPUT_BUDGET'])(
  'after %s the question goes along into a new conversation, with what was attached and mentioned',
  async (code) => {
    const apple: Mention = { kind: 'instrument', id: 'us.stock.aapl', name: 'Apple' }
    page.answer('chart-agent/conversations/other', () =>
      success({ id: 'other', title: 'Other', turns: [sampleTurn()] }),
    )
    const controller = await openPanel()
    // Typed in the new conversation before leaving it, so it has a draft of its own. "New chat"
    // must join the two, with the older draft in front, and not replace one by the other.
    controller.setQuestion('Begun before')
    await controller.loadConversation('other')
    page.answer(ASK, () => refusal(404, code))
    controller.setQuestion('Is @Apple up?', [apple])
    controller.submitTurn()
    await settle()
    press(controller, 'New chat')
    const { question, additions, conversation } = controller.store.getState()
    expect({ question, mentions: additions.mentions, id: conversation.id }).toEqual({
      question: 'Begun before\nIs @Apple up?',
      mentions: [apple],
      id: null,
    })
  },
)

test('what was begun in a conversation that was deleted meanwhile is in the composer after a reload', async () => {
  const route = 'chart-agent/conversations/other'
  page.answer(route, () => success({ id: 'other', title: 'Other', turns: [] }))
  const controller = await openPanel()
  await controller.loadConversation('other')
  controller.setQuestion('Half a question')
  controller.dispose()
  // From here on the service no longer knows the conversation to which the draft belongs. The text
  // must not disappear with it.
  page.answer(route, () => refusal(404, 'CHART_AGENT_CONVERSATION_NOT_FOUND'))
  expect(look(await openPanel()).question).toBe('Half a question')
})

test('what was typed in a conversation stays in the composer when the user deletes it', async () => {
  page.answer('chart-agent/conversations/other', () => success({ id: 'other', title: 'Other', turns: [] }))
  const controller = await openPanel()
  await controller.loadConversation('other')
  controller.setQuestion('Half a question')
  void controller.history.mutateConversation('other', { kind: 'delete' })
  await settle()
  const { question, conversation } = controller.store.getState()
  expect({ question, id: conversation.id }).toEqual({ question: 'Half a question', id: null })
})

/**
 * Goes forward second by second until the store reports the failure, so that the tests needn't
 * know how many attempts are made or how far apart they are.
 */
async function untilOpeningFails({ store }: TurnController): Promise<void> {
  while (store.getState().failedConversationId === null) await vi.advanceTimersByTimeAsync(1000)
}

/**
 * To be called after `stopTurn`. With no stop requested the loop ends at once, and nothing has
 * been waited for.
 */
async function untilStopFails({ store }: TurnController): Promise<void> {
  while (store.getState().isStopRequested) await vi.advanceTimersByTimeAsync(1000)
}

/** The service is away until the returned function is called. */
function takeServiceAway() {
  let isBack = false
  // Affects just the check whether the service can be reached. The routes are separate, so a test
  // gives them their new answers before it calls the returned function, whose 60 seconds leave
  // time for the next check.
  const probe = async () => (isBack ? new Response() : noAnswer())
  onTestFinished(watchReachability({ data: probe, operations: probe }))
  return async () => {
    isBack = true
    await vi.advanceTimersByTimeAsync(60_000)
  }
}

test.each([
  { name: 'is asked again', answers: ['How does it stand?'], state: 'settled', posts: 2 },
  {
    name: 'and was stopped is left alone',
    // Stops right after the question, before any settling, and waits until the panel gives up on
    // the stop. The user wanted no answer, so the return of the service must not ask again.
    act: (controller: TurnController) => {
      controller.stopTurn()
      return untilStopFails(controller)
    },
    answers: [],
    state: 'unresolved',
    posts: 1,
  },
  {
    name: 'waits while another conversation is shown',
    act: (controller: TurnController) => settle().then(() => controller.newConversation()),
    answers: [],
    state: 'unresolved',
    posts: 1,
  },
  {
    name: 'waits while another conversation is being opened',
    act: async (controller: TurnController) => {
      await settle()
      page.answer('chart-agent/conversations/other', async () => {
        // The opening is still under way when `bringBack` begins its 60 seconds and is over before
        // they end. The question must stay unsent both during the opening and once the other
        // conversation is shown.
        await new Promise((resolve) => setTimeout(resolve, 20_000))
        return success({ id: 'other', title: 'Other', turns: [] })
      })
      void controller.loadConversation('other')
    },
    answers: [],
    state: 'unresolved',
    posts: 1,
  },
])('a question that got no answer $name once the service is back', async ({ act, answers, state, posts }) => {
  page.answer(ASK, noAnswer)
  page.answer(STOP, noAnswer)
  const bringBack = takeServiceAway()
  const controller = await openPanel()
  ask(controller)
  await act?.(controller)
  await settle()
  page.answer(ASK, answerInFull)
  await bringBack()
  expect(look(controller)).toMatchObject({ answers, state })
  const sent = page.requests.filter(({ route }) => route === ASK).map(({ body }) => body)
  // Compares each post with the first, so a question that is asked again has to be the same
  // request. It also checks the number of posts: 2 in the first case, 1 in the others.
  expect(sent).toEqual(Array.from({ length: posts }, () => sent[0]))
})

test.each([
  {
    name: 'what was typed meanwhile',
    act: (controller: TurnController) => controller.setQuestion('Typed'),
    question: 'Typed',
    isBack: true,
  },
  {
    name: 'no question that was asked meanwhile',
    // The question is answered in a new conversation, since `ASK` still answers in full. Bringing
    // the old conversation back would take that answer from the screen. Text that was only typed,
    // as in the case above, lets it come back and stays in the composer.
    act: (controller: TurnController) => ask(controller),
    question: '',
    isBack: false,
  },
])('a conversation that comes back with the service replaces $name', async ({ act, question, isBack }) => {
  const route = 'chart-agent/conversations/old'
  const old = { ...sampleTurn(), id: 'old', conversationId: 'old', question: 'Old' }
  // With the id in the tab's storage the panel opens the conversation on its own. Such an opening
  // is repeated when the service returns, unlike one that the user asked for by
  // `loadConversation`, as the next test shows.
  page.tabStorage.setItem('kestrune-chart-agent-conversation:ada', 'old')
  page.answer(route, noAnswer)
  const bringBack = takeServiceAway()
  const controller = await openPanel()
  await untilOpeningFails(controller)
  act(controller)
  page.answer(route, () => success({ id: 'old', title: 'Old', turns: [old] }))
  await bringBack()
  expect({ question: look(controller).question, isBack: look(controller).answers.includes('Old') }).toEqual({
    question,
    isBack,
  })
})

test('an older conversation that could not be opened waits for its button', async () => {
  const route = 'chart-agent/conversations/old'
  page.answer(route, noAnswer)
  const bringBack = takeServiceAway()
  const controller = await openPanel()
  void controller.loadConversation('old')
  await untilOpeningFails(controller)
  page.answer(route, () => success({ id: 'old', title: 'Old', turns: [sampleTurn()] }))
  await bringBack()
  // The route would answer by now, so an empty list means that the panel didn't try. It does so
  // when the button is pressed.
  expect(look(controller).answers).toEqual([])
  press(controller, 'Try again')
  await settle()
  expect(look(controller).answers).toHaveLength(1)
})

test('what is typed while the conversation opens after a reload joins the question that was begun in it', async () => {
  const opened = () => success({ id: 'other', title: 'Other', turns: [] })
  page.answer('chart-agent/conversations/other', opened)
  const controller = await openPanel()
  await controller.loadConversation('other')
  controller.setQuestion('Half')
  controller.dispose()

  const opening = createGate()
  page.answer('chart-agent/conversations/other', () => opening.wait().then(opened))
  const reloaded = await openPanel()
  reloaded.setQuestion('a question')
  await vi.advanceTimersByTimeAsync(1000)
  opening.release()
  await settle()
  // The draft from before the reload comes first, then what was typed while the conversation
  // opened. The empty composer after `newConversation` shows that the typed text moved and wasn't
  // left behind as a copy.
  expect(look(reloaded).question).toBe('Half\na question')
  reloaded.newConversation()
  expect(look(reloaded).question).toBe('')
})

test('a question that could not be found again after a reload is not sent', async () => {
  const controller = await openPanel()
  // The request has to be stored before it is sent, because a reload could not find its answer
  // otherwise. When storing fails, the question stays in the composer and no request goes out.
  page.tabStorage.isFull = true
  ask(controller)
  await settle()
  expect(look(controller)).toEqual({ ...IN_COMPOSER, error: expect.stringContaining('not sent') })
  expect(page.routes).not.toContain(ASK)
})

test('a question that does not get through can be sent again or taken back', async () => {
  page.answer(ASK, noAnswer)
  const controller = await openPanel()
  ask(controller)
  await settle()
  expect(look(controller)).toMatchObject({ state: 'unresolved', error: 'The connection to the Agent was lost' })
  expect(buttonsOf(controller)).toEqual(['Try again', 'Stop waiting'])
  // The error on the screen follows the language because the state holds a function for its text.
  // English has to be set again before `press`, which finds a button by its English label.
  await speak('zh-CN')
  expect(look(controller).error).toBe('与 Agent 的连接已中断')
  await speak('en')
  press(controller, 'Stop waiting')
  expect(look(controller)).toEqual(IN_COMPOSER)

  controller.submitTurn()
  await settle()
  page.answer(ASK, answerInFull)
  press(controller, 'Try again')
  await settle()
  expect(look(controller)).toEqual(ANSWERED)
})

test('a turn that the service could not finish is asked for again with its old key', async () => {
  const error = { status: 503, code: 'CHART_AGENT_UNAVAILABLE', message: '' }
  // The first frame names the turn and the second ends it with a 503. That isn't taken as a final
  // failure: the question stays unresolved, and "Try again" sends the same body, key included.
  const frames = [sampleFrames()[0]!, { sequence: 2, type: 'failed', error }]
  page.answer(ASK, () => streamOf(frames.map(frameText)))
  const controller = await openPanel()
  ask(controller)
  await vi.advanceTimersByTimeAsync(5000)
  expect(look(controller)).toMatchObject({ state: 'unresolved', error: 'The Agent is not available right now' })
  page.answer(ASK, answerInFull)
  press(controller, 'Try again')
  await settle()
  expect(look(controller)).toEqual(ANSWERED)
  const posts = page.requests.filter(({ route }) => route === ASK)
  expect(posts[1]!.body).toEqual(posts[0]!.body)
})

test('a stop that crosses the beginning of the turn ends it by its name', async () => {
  // Two gates fix the order of the crossing: the stop is asked without a name, then the first
  // frame names the turn, and then that stop is refused. The panel has to go on with `CANCEL`,
  // which needs the name.
  const [asked, stopping] = [createGate(), createGate()]
  const begun = () => streamOf(sampleFrames().slice(0, 4).map(frameText), { staysOpen: true })
  page.answer(ASK, () => asked.wait().then(begun))
  page.answer(STOP, () => stopping.wait().then(() => refusal(500, 'INTERNAL_ERROR')))
  page.answer(CANCEL, () => success(stopped()))
  const controller = await openPanel()
  ask(controller)
  await settle()
  controller.stopTurn()
  asked.release()
  await settle()
  stopping.release()
  await settle()
  expect(look(controller)).toEqual(ANSWERED)
  // One more request follows the cancel, so the cancel is the last but one.
  expect(page.routes.at(-2)).toBe(CANCEL)
})

test('a stop while the line is down leaves a way on', async () => {
  page.answer(ASK, () => new Promise(() => {}))
  page.answer(STOP, noAnswer)
  const controller = await openPanel()
  ask(controller)
  await settle()
  controller.stopTurn()
  // Leaves time for the attempts to stop to run out. Whether the turn began is unknown then, so
  // the question becomes unresolved and doesn't return to the composer by itself.
  await vi.advanceTimersByTimeAsync(15_000)
  expect(look(controller)).toMatchObject({ state: 'unresolved', error: expect.stringContaining('not clear') })
  press(controller, 'Stop waiting')
  expect(look(controller)).toEqual(IN_COMPOSER)
})

test('a saved question that must not be asked during a drill can be taken back', async () => {
  // The request is put into the storage as if an earlier page had sent it. During the drill it
  // must neither be repeated nor dropped, so it is shown as unresolved until the user takes it
  // back.
  page.tabStorage.setItem('kestrune-chart-agent-request:ada', JSON.stringify(sampleRequest()))
  const controller = await openPanel('ada', { chartState: () => ({ kind: 'training' }) })
  expect(look(controller)).toMatchObject({ state: 'unresolved', error: expect.stringContaining('Training') })
  press(controller, 'Stop waiting')
  expect(look(controller)).toEqual(IN_COMPOSER)
})

/**
 * Computes the lines above the composer from the present state of the controller and the policy.
 * Selection, images and voice are given as idle, so they add no line of their own. Nothing is
 * cached: each call reads the stores anew.
 */
function linesOf(controller: TurnController) {
  return composerStatusLines({
    controller,
    panel: controller.store.getState(),
    policy: useAgentPolicy.getState(),
    isSignedIn: true,
    selection: { selecting: false, error: '' },
    refreshPolicy: () => void refreshPolicy(),
    modelNotice: '',
    images: { error: '', refusal: undefined },
    voice: { state: 'idle', error: '', clearError: () => {}, cancel: () => {} },
  })
}

test('a panel that cannot reach the service says so, and its button asks again', async () => {
  page.answer('chart-agent/capabilities', () => refusal(500, 'INTERNAL_ERROR'))
  const controller = await openPanel()
  const texts = () => linesOf(controller).map(({ text }) => text)
  expect(texts()).toEqual(['The Agent could not be reached'])
  page.answer('chart-agent/capabilities', () => success({ enabled: true, allowedModes: ['auto'], features: {} }))
  press(controller, 'Try again')
  await settle()
  expect(texts()).toEqual([])
})

test('a change that waits for a click is still told of once another question follows it, until its time is up', async () => {
  ask(await openPanel())
  await settle()
  // The simulated clock also supplies `Date.now()`, so the change runs out one simulated minute
  // from here.
  const expiresAt = new Date(Date.now() + 60_000).toISOString()
  const action = {
    type: 'alert_change',
    id: 'a',
    contextHash: '',
    state: 'pending',
    requiresConfirmation: true,
    expiresAt,
  }
  const waiting = { ...sampleTurn(), id: 'waiting', status: 'pending_action', action }
  page.answer('chart-agent/conversations/conversation-1', () => success({ title: '', turns: [waiting, sampleTurn()] }))
  const controller = await openPanel()
  const texts = () => linesOf(controller).map(({ text }) => text)
  expect(texts()).toEqual(['1 change waits for you'])
  // Moves the clock to 1 ms past the end without running a timer. The line must vanish all the
  // same, so the time is compared whenever the lines are computed.
  vi.setSystemTime(Date.parse(expiresAt) + 1)
  expect(texts()).toEqual([])
})

function buttonsOf(controller: TurnController): string[] {
  return linesOf(controller).flatMap(({ actions = [] }) => actions.map(({ label }) => label))
}

function press(controller: TurnController, label: string): void {
  const buttons = linesOf(controller).flatMap(({ actions = [] }) => actions)
  // A label that isn't shown makes this throw, which fails the test at the press. The click isn't
  // awaited; the caller settles when its effect takes time.
  buttons.find((button) => button.label === label)!.onClick()
}

test('a question waits for its user to accept the documents, and is then sent by itself', async () => {
  // Read anew for each answer of the capabilities. Setting it to false later therefore plays the
  // acceptance, which the panel learns when it asks again.
  let required = true
  const documents = [{ kind: 'AI_DATA_PROCESSING', version: '1', url: '/legal' }]
  page.answer('chart-agent/capabilities', () =>
    success({ enabled: true, allowedModes: ['auto'], features: {}, consent: { required, documents } }),
  )
  const controller = await openPanel()
  ask(controller)
  expect({ ...look(controller), asks: controller.store.getState().isConsentNeeded }).toEqual({
    ...IN_COMPOSER,
    asks: true,
  })
  required = false
  // Not awaited, since the clock has to be advanced for the work to go on, and `settle` does that.
  void controller.goOnWithConsent()
  await settle()
  expect(look(controller)).toEqual(ANSWERED)
})

const APPLE: Mention = { kind: 'instrument', id: 'us.stock.aapl', name: 'Apple' }
const NEWS: AskEntry = {
  scene: 'news.item',
  intent: 'meaning',
  dispatch: 'fill',
  route: 'ask',
  key: 'news:1',
  data: { kind: 'news', title: 'Record sales' },
}

/** Puts a question from another screen into the composer, with a picture, a mention and its data switched off. */
function composeWhole(controller: TurnController): void {
  // The same text serves as question and as prompt, so the question counts as an unedited prefill,
  // which `WHOLE` expects as its origin.
  const question = 'What does it mean for @Apple?'
  controller.compose({
    question,
    mentions: [APPLE],
    entry: NEWS,
    prefill: { prompt: question },
    attachments: [samplePicture(1)],
  })
  controller.toggleContext('entry')
}

/** The requests that went out, without what is new in each. */
const sentRequests = () =>
  page.requests
    .filter(({ route }) => route === ASK)
    .map(({ body }) => ({ ...(body as TurnRequest), idempotencyKey: '', conversationId: undefined }))

/**
 * What a request must carry beyond a plain one. The entry is without `data`, because
 * `composeWhole` switches its data off, and that choice has to last as long as the question does.
 */
const WHOLE = {
  question: 'What does it mean for @Apple?',
  origin: 'prefill',
  mentions: [APPLE],
  attachments: [samplePicture(1)],
  entry: { scene: 'news.item', intent: 'meaning', dispatch: 'fill', key: 'news:1' },
}

test.each<[string, (controller: TurnController) => Promise<TurnController>, 'whole' | 'plain']>([
  [
    'is answered while the next one is typed',
    async (controller) => {
      controller.submitTurn()
      // The next question is typed right after sending. It must inherit nothing from the one
      // before: no origin, picture, mention or entry.
      controller.setQuestion('Add MACD')
      await settle()
      return controller
    },
    'plain',
  ],
  [
    'is stopped before it began',
    async (controller) => {
      page.answer(ASK, () => new Promise(() => {}))
      page.answer(STOP, () => success({ started: false }))
      controller.submitTurn()
      await settle()
      controller.stopTurn()
      await settle()
      return controller
    },
    'whole',
  ],
  [
    'is refused',
    async (controller) => {
      page.answer(ASK, () => refusal(409, 'CHART_AGENT_CONVERSATION_BUSY'))
      controller.submitTurn()
      await settle()
      return controller
    },
    'whole',
  ],
  [
    'is refused after a reload',
    async (controller) => {
      page.answer(ASK, () => new Promise(() => {}))
      controller.submitTurn()
      await settle()
      controller.dispose()
      // The second panel repeats the stored request and is refused. What goes with the question
      // must then be rebuilt from the storage alone, as the first panel is gone.
      page.answer(ASK, () => refusal(409, 'CHART_AGENT_RETRY_NEW_KEY'))
      return openPanel()
    },
    'whole',
  ],
  [
    'waits in the composer through a reload',
    (controller) => {
      controller.dispose()
      return openPanel()
    },
    'whole',
  ],
])('what goes with a question from another screen stays with it when it %s', async (_name, take, next) => {
  // Entries and pictures are both switched on here, since the request is expected to carry them.
  const policy = { enabled: true, allowedModes: ['auto'], features: { entries: true } }
  const imageInput = { enabled: true, maxImages: 2, mimeTypes: ['image/png'] }
  page.answer('chart-agent/capabilities', () => success({ ...policy, imageInput }))
  const composed = await openPanel()
  composeWhole(composed)
  const controller = await take(composed)
  page.answer(ASK, answerInFull)
  // Sends whatever `take` has left in the composer: "Add MACD" in the first case, the question
  // from the other screen in the rest.
  controller.submitTurn()
  await settle()

  const sent = sentRequests().at(-1)!
  controller.newConversation()
  // Asks a plain question in a new conversation of the same panel as a measure. The comparison
  // below then needs to name only the fields that differ, and it also shows that the foreign
  // question left nothing behind.
  ask(controller, 'Add MACD')
  await settle()
  const plain = sentRequests().at(-1)!
  expect(plain).toMatchObject({ question: 'Add MACD', origin: 'typed' })
  expect(sent).toEqual(next === 'plain' ? plain : { ...plain, ...WHOLE })
})

test('a question from another screen joins the one that the user has begun, and stays known as foreign', async () => {
  const controller = await openPanel()
  // Eight mentions, N0 to N7, are all named in the text that the user began. The question that
  // joins brings a ninth, which its text doesn't name, and the request below has just the first
  // eight.
  const others = Array.from({ length: 8 }, (_, index): Mention => ({ ...APPLE, id: `us.${index}`, name: `N${index}` }))
  controller.setQuestion(others.map(({ name }) => `@${name}`).join(' '), others)
  expect(controller.compose({ question: 'Add MACD', mentions: [APPLE], prefill: { prompt: 'Add MACD' } })).toBe(true)
  controller.dispose()
  const reloaded = await openPanel()
  reloaded.submitTurn()
  await settle()
  expect(sentRequests()).toMatchObject([{ question: expect.stringMatching(/@N7\nAdd MACD$/), mentions: others }])
  // The prompt "Add MACD" is now just the last line of a longer text, so the origin is an edited
  // prefill. It is read after a reload, so the prompt has to be stored along with the draft.
  expect(sentRequests()[0]).toMatchObject({ origin: 'edited_prefill' })
})

test('a question waits for its pictures, also while the chart is loading', async () => {
  const imageInput = { enabled: true, maxImages: 2, maxImageBytes: 1000, mimeTypes: ['image/png'] }
  page.answer('chart-agent/capabilities', () =>
    success({ enabled: true, allowedModes: ['auto'], features: {}, imageInput }),
  )
  page.answer('upload/image', () => new Promise(() => {}))
  // Neither the chart nor the upload ever gets ready. The question stays in the composer with an
  // error and isn't shown as pending, so the pictures have to be checked before the wait for the
  // chart begins.
  const controller = await openPanel('ada', { prepare: () => new Promise(() => {}) })
  controller.images.add([new File(['x'], 'a.png', { type: 'image/png' })])
  ask(controller)
  expect(look(controller)).toMatchObject({ ...IN_COMPOSER, error: expect.stringContaining('Wait for the images') })
})
