/*
 * Tests the panel in a browser: its header, conversation and composer, rendered around one
 * `TurnController`. Most tests put a state into a store, press what a user would press, and then
 * look at the page, at the store or at the calls that were made. `beforeEach` signs a user in,
 * sets a ready policy and lets `fetch` hang, so what a test needs from the service it has to mock
 * on `chartAgentApi`. `openPanel` also replaces the controller's methods that send, stop or begin
 * something, so that a press is recorded without taking effect.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { page } from 'vitest/browser'
import { hintsIn } from '#agent/answers/blocks/blocks.testing.ts'
import { useAgentPolicy } from '#agent/service/agentPolicy.ts'
import { chartAgentApi } from '#agent/service/chartAgentApi.ts'
import { chartsOfTest } from '#agent/sending/charts.testing.ts'
import { useSkillEditor } from '#agent/skills/editor/skillEditor.ts'
import { useSkillsStore } from '#agent/skills/SkillsStore.ts'
import type { VoiceRecorderOptions } from '#agent/voice/VoiceRecorder.ts'
import { speak } from '#app/i18n/speak.testing.ts'
import '#app/kit/theme/theme.testing.ts'
import type { AgentCapabilities, AgentPreferences } from '#packages/core/agent/AgentCapabilities.ts'
import type { ConversationSummary } from '#packages/core/agent/conversations.ts'
import { samplePicture, sampleRequest, sampleTurn } from '#packages/core/agent/samples.testing.ts'
import type { Mention } from '#packages/core/agent/TurnRequest.ts'
import { DAY_MS } from '#packages/core/markets/zones/days.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { adoptCredentials } from '#services/auth/credentials.ts'
import type { SavedScript } from '#scripts/library/SavedScript.ts'
import { useScriptStore } from '#scripts/library/store/ScriptStore.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { listUsStock, openWorkspace, usStock, workspace } from '#state/workspace/workspace.testing.ts'
import { AgentPanelHeader } from './AgentPanelHeader.tsx'
import { Composer } from './Composer.tsx'
import { Conversation } from './Conversation.tsx'
import { composerStatusLines } from './composerStatusLines.ts'
import type { PanelError } from './PanelState.ts'
import { TurnController } from './TurnController.ts'

/** Stands for the microphone: what the composer has asked of it. */
const recorder = vi.hoisted(() => ({
  options: undefined as VoiceRecorderOptions<unknown> | undefined,
  start: vi.fn(),
}))
// Vitest moves this call above the imports, where the file's ordinary constants don't exist yet.
// That is why `recorder` comes from `vi.hoisted`.
vi.mock('#agent/voice/useVoiceRecorder.ts', () => ({
  useVoiceRecorder(options: VoiceRecorderOptions<unknown>) {
    // Each rendering leaves its latest options here, so a test can call `onResult` itself, as if
    // something had been said.
    recorder.options = options
    return { ...recorder, state: 'idle', error: '', finish() {}, cancel() {}, clearError() {} }
  },
}))

vi.mock('#app/kit/tooltip/Tooltip.tsx', () => import('#app/kit/tooltip/plainTooltip.testing.tsx'))

/**
 * Name and id are the same, so "Oracle" serves both for the label on the page and for `modelId`.
 * Neither model reads images.
 */
const MODELS = ['Oracle', 'Sage'].map((name) => ({ id: name, displayName: name, tier: 'own', vision: false }))
const POLICY: AgentCapabilities = {
  enabled: true,
  allowedModes: ['auto'],
  features: {},
  models: MODELS,
  selectedModelId: 'Oracle',
  thinking: { toggle: true },
}
/**
 * Without `requiresConfirmation`. A test that needs a change waiting for a click adds it.
 */
const ACTION = { type: 'settings_change', id: 'a', state: 'pending', contextHash: '' } as const
const NO_BARS = { selecting: false, selection: null, error: '', begin() {}, cancel() {}, clear() {} }
const NO_SCREENS = { hasAny: false, after: () => [], strays: () => [] }

/**
 * The whole name has to match, so that "Send" doesn't also find a button with a longer name. A
 * regular expression is matched as it is.
 */
const press = (name: string | RegExp) => page.getByRole('button', { name, exact: true }).click()

beforeEach(async () => {
  await Promise.all([speak('en'), openWorkspace()])
  // Prices and the like stay on their way.
  vi.stubGlobal('fetch', () => new Promise(() => {}))
  adoptCredentials('ada', 'token')
  useAuthStore.setState({ isLoggedIn: true })
  // Set directly, since the policy can't be loaded while `fetch` never settles.
  useAgentPolicy.setState({ policy: POLICY, policyState: 'ready', oneClickEnabled: true, timeframesEnabled: true })
  // Undoes the spies and the global `fetch` after each test, so that the next one begins with the
  // real ones.
  onTestFinished(() => {
    vi.restoreAllMocks()
    vi.unstubAllGlobals()
  })
})

/**
 * Renders the panel around a new controller and returns it with its spies. The spied methods do
 * nothing: after "Send", the question stays where it is and no answer begins. A test that wants a
 * later state has to put it into the store.
 */
async function openPanel() {
  const controller = new TurnController(chartsOfTest())
  onTestFinished(() => controller.dispose())
  const calls = {
    submit: vi.spyOn(controller, 'submitTurn').mockReturnValue(),
    stop: vi.spyOn(controller, 'stopTurn').mockReturnValue(),
    begin: vi.spyOn(controller, 'newConversation').mockReturnValue(),
    look: vi.spyOn(controller, 'lookForAnswer').mockReturnValue(),
    giveUp: vi.spyOn(controller, 'stopWaiting').mockReturnValue(),
  }
  await render(
    <div className="agent-panel">
      <AgentPanelHeader controller={controller} />
      <Conversation controller={controller} isBlocked={false} screens={NO_SCREENS} focusInput={() => {}} />
      <Composer controller={controller} inputRef={null} isBlocked={false} bars={NO_BARS} onScreened={() => {}} />
    </div>,
  )
  return { controller, ...calls }
}

// The unresolved request tells which model is at work. While that is still Oracle, nothing is
// said. When it becomes Sage, the panel names the new model.
test('an answer that is being written can be stopped, and names the model that has taken over', async () => {
  const { controller, submit, stop } = await openPanel()
  const live = { question: 'Why?', startedAt: Date.now(), events: [], blocks: new Map() }
  controller.store.setState({ live, isPending: true, unresolved: sampleRequest({ modelId: 'Oracle' }) })
  await press('Stop the answer')
  expect(page.getByText(/^Changed to/).query()).toBeNull()
  controller.store.setState({ unresolved: sampleRequest({ modelId: 'Sage' }) })
  await expect.element(page.getByText('Changed to Sage')).toBeVisible()
  // Ends the answer by hand, because the spied `stopTurn` has changed nothing. There has to be a
  // question again before it can be sent.
  controller.store.setState({ live: null, isPending: false, unresolved: null, question: 'And now?' })
  await press('Send')
  // `[[]]` stands for one call without arguments: the button must not hand its click event on as
  // if it were options.
  expect({ stopped: stop.mock.calls.length, sent: submit.mock.calls }).toEqual({ stopped: 1, sent: [[]] })
})

test('a failure offers what helps, and each button does what it says', async () => {
  const { controller, begin, submit, look, giveUp } = await openPanel()
  const copy = vi.spyOn(navigator.clipboard, 'writeText').mockResolvedValue()
  // Looks for buttons within the composer only, so that one of the same name elsewhere in the
  // panel isn't pressed instead.
  const composer = page.elementLocator(document.querySelector('.agent-composer')!)
  // Each failure replaces the one before, so the buttons of the last error are gone when the next
  // is looked for.
  const pressAfter = (failure: Partial<PanelError>, name: string) => {
    controller.store.setState({ error: { text: () => 'It failed', ...failure } })
    return composer.getByRole('button', { name, exact: true }).click()
  }
  // Each row has a spy of its own, which is why one call is right every time. The last two rows
  // show the same error: a question to replay offers both looking again and giving up.
  for (const [failure, name, remedy] of [
    [{ action: 'newChat' }, 'New chat', begin],
    [{ action: 'copyCode', code: 'HTTP_500' }, 'Copy code', copy],
    [{ retry: 'resend' }, 'Try again', submit],
    [{ retry: 'replay' }, 'Try again', look],
    [{ retry: 'replay' }, 'Stop waiting', giveUp],
  ] as const) {
    await pressAfter(failure, name)
    expect(remedy).toHaveBeenCalledTimes(1)
  }
  expect(copy).toHaveBeenCalledWith('HTTP_500')
  // Signing in has no method on the controller. Its effect shows in the workspace, which opens the
  // account dialog.
  await pressAfter({ action: 'login' }, 'Sign in')
  expect(workspace().accountModalVisible).toBe(true)
})

test('a notice goes when it is dismissed, and a conversation that was not read can be read again', async () => {
  const { controller } = await openPanel()
  // Keeps the conversation from being read, so that the press itself can be counted.
  const load = vi.spyOn(controller, 'loadConversation').mockResolvedValue(true)
  for (const [notice, told] of [
    [{ isStoppedBeforeStart: true }, 'Stopped before the answer began. Your question is back in the input.'],
    [{ draftWarning: 'lost' }, 'Questions that you had begun could not be restored'],
  ] as const) {
    // Sets this one notice and leaves the rest of the state alone. The one before is already gone,
    // because its own "Dismiss" was pressed.
    controller.store.setState(notice)
    await expect.element(page.getByText(told)).toBeVisible()
    await press('Dismiss')
    await expect.element(page.getByText(told)).not.toBeInTheDocument()
  }
  // Both fields are needed: the notice brings the line, and the id of the conversation brings its
  // button.
  controller.store.setState({ conversationNotice: 'chartAgent.errors.conversationGone', failedConversationId: 'c1' })
  await press('Try again')
  expect(load).toHaveBeenCalledExactlyOnceWith('c1')
})

// Calls `composerStatusLines` directly with many conditions at once, more than would normally
// meet. That shows the order of the lines, which is the order of the entries in `STATUS_LINES`.
test('the lines above the composer tell all that stands in the way, each with what helps', async () => {
  const { controller } = await openPanel()
  const calls: string[] = []
  const called = (name: string) => () => void calls.push(name)
  // The action has no `expiresAt`, so it can be confirmed at any time and the count doesn't depend
  // on the clock.
  const asking = (id: string) =>
    sampleTurn(undefined, { id, status: 'pending_action', action: { ...ACTION, requiresConfirmation: true } })
  const { conversation } = controller.store.getState()
  // The plain turn at the end matters: the line about waiting changes leaves out the last turn,
  // whose card is in view. With "b" at the end, it would count one change instead of two.
  controller.store.setState({ conversation: { ...conversation, turns: [asking('a'), asking('b'), sampleTurn()] } })
  // The panel's `error` stays null. Therefore the hint to check the chart is a line of its own at
  // the end, and not the detail of an error.
  const input: Parameters<typeof composerStatusLines>[0] = {
    controller,
    panel: { ...controller.store.getState(), isContextToReview: true },
    policy: { ...useAgentPolicy.getState(), policyState: 'error', policy: { ...POLICY, enabled: false } },
    isSignedIn: true,
    selection: { selecting: true, error: 'These bars are gone' },
    refreshPolicy: called('refresh'),
    modelNotice: 'Sage is gone',
    voice: { state: 'processing', error: 'Nothing was heard', clearError: called('clear'), cancel: called('cancel') },
    images: { error: 'Too large', refusal: 'Oracle reads no images' },
  }
  const lines = composerStatusLines(input)
  // One text for each line: its tone, what it says, and the labels of its buttons.
  const told = lines.map(({ tone, text, actions = [] }) =>
    [tone, text, ...actions.map(({ label }) => label)].join(' | '),
  )
  expect(told).toEqual([
    'error | The Agent could not be reached | Try again',
    'info | The Agent takes no questions right now',
    'error | Nothing was heard | Dismiss',
    'loading | Writing down what you said… | Cancel',
    'info | Sage is gone | Dismiss',
    'info | 2 changes wait for you | Show',
    'info | Drag over the bars you want to ask about',
    'warning | These bars are gone',
    'warning | Too large',
    'warning | Oracle reads no images',
    'info | The chart may have changed since you asked. Check it before you ask again.',
  ])
  // "Show" looks for an answer on the page, so the three have to be rendered before it is pressed.
  await expect.poll(() => document.querySelectorAll('[data-turn-id]').length).toBe(3)
  // An ordinary function and not an arrow, because `this` is the element that is scrolled to.
  vi.spyOn(Element.prototype, 'scrollIntoView').mockImplementation(function (this: Element) {
    calls.push(`show ${(this as HTMLElement).dataset['turnId']}`)
  })
  // Presses five buttons, but four calls are recorded: dismissing the notice about the model goes
  // to `clearNotice`, which isn't replaced here. "Show" leads to "b", the later of the two.
  for (const { actions = [] } of lines) for (const { onClick } of actions) onClick()
  expect(calls).toEqual(['refresh', 'clear', 'cancel', 'show b'])
})

test('a spoken question can stand word for word, or be spoken again below what was written before', async () => {
  useAgentPolicy.setState({ policy: { ...POLICY, voice: { maxSeconds: 60 } } })
  const { controller } = await openPanel()
  const field = page.getByRole('textbox', { name: 'Question' })
  const mentions: Mention[] = [{ kind: 'instrument', id: 'us.stock.aapl', name: 'Apple' }]
  controller.compose({ question: '@Apple:', mentions })
  // What was heard, and the same put into clean words. The second is used until the user asks for
  // the exact words.
  const [raw, polished] = ['how uh is it', 'How is it?'].map((text) => ({ text, mentions: [] }))
  // The result names the conversation it was spoken in, as the user may have gone to another one
  // by the time it arrives.
  const spokenIn = controller.store.getState().conversation.key
  // Meanwhile, the user types elsewhere.
  const other = document.body.appendChild(document.createElement('input'))
  onTestFinished(() => other.remove())
  // The text that arrives must not take the focus away from a field where the user is typing.
  other.focus()
  recorder.options!.onResult({ spokenIn, variants: { raw, polished } })
  await expect.element(field).toHaveValue('@Apple:\nHow is it?')
  expect(document.activeElement).toBe(other)
  await press('Use exact words')
  await expect.element(field).toHaveValue('@Apple:\nhow uh is it')
  await press('Record again')
  await expect.element(field).toHaveValue('@Apple:')
  expect(controller.store.getState().additions.mentions).toEqual(mentions)
  // The first result was handed in without a press, so the one start comes from "Record again".
  expect(recorder.start).toHaveBeenCalledTimes(1)
})

test('the user chooses who answers, and whether that model thinks first', async () => {
  // Plays the part of the service: each choice is added, and the last one is what counts. The
  // spies below read and write this list.
  const saved: AgentPreferences[] = [{ modelId: 'Oracle', thinking: 'off' }]
  vi.spyOn(chartAgentApi, 'preferences').mockImplementation(async () => saved.at(-1)!)
  vi.spyOn(chartAgentApi, 'savePreferences').mockImplementation(async (chosen) => {
    saved.push(chosen)
    return chosen
  })
  // The capabilities name the model that was saved last. If they still said Oracle, reading them
  // again would undo the choice.
  vi.spyOn(chartAgentApi, 'capability').mockImplementation(async () => {
    return { ...POLICY, selectedModelId: saved.at(-1)!.modelId }
  })
  await openPanel()
  await press('Model: Oracle')
  await page.getByRole('menuitemradio', { name: 'Sage' }).click()
  await expect.element(page.getByRole('button', { name: 'Model: Sage' })).toBeVisible()
  await press('Think')
  const thinking = page.getByRole('button', { name: 'Think' })
  await expect.element(thinking).toHaveAttribute('aria-pressed', 'true')
  await expect.element(thinking).toHaveAttribute('title', 'Thinks before it answers, which takes longer')
  // Each save carries both settings: choosing Sage keeps thinking off, and switching it on keeps
  // Sage. The first entry is left out, since it was there before.
  await expect
    .poll(() => saved.slice(1))
    .toEqual([
      { modelId: 'Sage', thinking: 'off' },
      { modelId: 'Sage', thinking: 'on' },
    ])
  await press('Think')
  await expect.element(thinking).toHaveAttribute('title', 'Answers at once')
  for (const [fixed, title] of [
    ['on', 'Always thinks before it answers'],
    ['off', 'Always answers at once'],
    [undefined, 'The model decides whether it thinks first'],
  ] as const) {
    // The model can't be switched now, so the title tells what it does. Without a fixed setting,
    // the key is left out and the button counts as not pressed.
    useAgentPolicy.setState({ policy: { ...POLICY, thinking: { toggle: false, ...(fixed && { fixed }) } } })
    await expect.element(thinking).toHaveAttribute('title', title)
    expect(thinking.element().ariaPressed).toBe(String(fixed === 'on'))
  }
})

test('an empty panel offers further examples, and an analysis of the timeframes that are chosen', async () => {
  workspace().setCurrentSymbol(usStock('AAPL'))
  useSkillsStore.getState().save({ name: 'Gaps', text: 'Which gaps are open?' })
  const { controller, submit } = await openPanel()
  // Several examples share a hint, so each hint is compared once.
  expect([...new Set(hintsIn(document))]).toEqual([
    'The Agent reads the bars itself',
    'Put it into the text field',
    'Which gaps are open?',
    'Edit',
    'Answers at once',
    'Oracle answers. Press to choose another.',
  ])
  // The examples are shown four at a time. The next ones are the levels, which come after the
  // results for a company outside the mainland: those about chips and announcements are for A
  // shares only.
  await press('Show others')
  const examples = page.getByRole('list', { name: 'Examples' }).getByRole('listitem')
  await expect
    .poll(() => examples.elements().map(({ textContent }) => textContent))
    .toEqual(['Mark the key levels', 'Direction on each timeframe', 'RSI reading', 'Volume'])
  await press('RSI reading')
  // An example is put into the composer and not sent. The single call of `submit` further down
  // confirms that.
  expect(controller.store.getState().question).toMatch(/^What is the RSI of .+ \?$/)

  await press('Choose the timeframes, now 1 h · Daily · Weekly')
  // A press on a chosen timeframe takes it out, and one on another adds it. So 1 h, daily and
  // weekly become 15 min, 1 h and daily, in order of length although 15 min came last.
  await press('Weekly')
  await press('15 min')
  await page.getByRole('combobox', { name: 'Levels from' }).selectOptions('1 h')
  await press('Analyze')
  expect(submit).toHaveBeenCalledExactlyOnceWith({ oneClick: { selected: ['15m', '1h', '1d'], primary: '1h' } })
  // The button has the new choice in its name, so the choice outlasts the analysis.
  await press('Choose the timeframes, now 15 min · 1 h · Daily')
})

test('what goes with a question can be left out, and its data put back', async () => {
  const { controller } = await openPanel()
  const entry = { scene: 'news.item', intent: 'meaning', dispatch: 'fill', route: 'ask', key: 'news:1' } as const
  controller.compose({
    question: 'Why?',
    entry: { ...entry, data: { kind: 'news', title: 'Record sales' } },
    attachments: [1, 2, 3].map(samplePicture),
  })
  controller.setScreenSpec({ market: 'CN' })
  const attached = page.getByRole('button', { name: /^Attached: .*Record sales/ })
  // Leaving the data out only notes `entry` in `off`. The entry itself is kept, which is why a
  // second press can bring it back.
  await attached.click()
  await expect.element(attached).toHaveAttribute('aria-pressed', 'false')
  expect([...controller.store.getState().additions.off]).toEqual(['entry'])
  await attached.click()
  await expect.element(attached).toHaveAttribute('aria-pressed', 'true')
  await press('Conditions')
  // The number is the place in the row. Without the second picture, the first and third keep their
  // order.
  await press('Remove image 2')
  const { off, screenSpec, attachments } = controller.store.getState().additions
  expect({ off: [...off], screenSpec, attachments }).toEqual({
    off: [],
    screenSpec: undefined,
    attachments: [1, 3].map(samplePicture),
  })
})

test('each picture has its name and number, and one that could not be read can be tried again', async () => {
  const url = `${location.origin}/brand/icon-192.png`
  let isBack = false
  // Only the second picture fails, and only until `isBack` is set. The first one has to appear
  // beside it all the same.
  vi.spyOn(chartAgentApi, 'imageAccess').mockImplementation(async (objectKey) => {
    if (objectKey === samplePicture(2).objectKey && !isBack) throw new Error('gone')
    return { url }
  })
  const { controller } = await openPanel()
  const names = new Map([[samplePicture(1).objectKey, 'chart.png']])
  // A picture whose upload failed is in the store of the images and not among the attachments of
  // the question.
  controller.images.store.setState({ names, pending: [{ id: 'p', name: 'late.png', preview: url, state: 'failed' }] })
  controller.compose({ question: 'Why?', attachments: [1, 2].map(samplePicture) })
  const pictures = page.getByRole('group', { name: 'Images' })
  await expect.element(pictures.getByRole('link', { name: 'Open image 1: chart.png' })).toBeVisible()
  await expect.element(pictures.getByText('The image cannot be shown')).toBeVisible()
  isBack = true
  await pictures.getByRole('button', { name: 'Try again' }).click()
  // No name is known for the second picture, only for the first, so it is called "image.png".
  await expect.element(pictures.getByRole('link', { name: 'Open image 2: image.png' })).toBeVisible()
  await expect.element(pictures.getByLabelText('Not uploaded')).toBeVisible()
  // The numbers go on from the attachments to the uploads: after two attachments, the failed one
  // is image 3.
  await pictures.getByRole('button', { name: 'Remove image 3' }).click()
  await expect.element(pictures.getByText('late.png')).not.toBeInTheDocument()
})

test('the questions of a conversation become a skill, and one that is there goes into the composer', async () => {
  useSkillsStore.getState().save({ name: 'Gaps', text: 'Which gaps are open?' })
  const { controller } = await openPanel()
  // The question also serves as the id, which has to differ from turn to turn.
  const turns = ['How does it stand?', 'Where are the key levels?'].map((question) =>
    sampleTurn(sampleRequest({ question }), { id: question }),
  )
  const { conversation } = controller.store.getState()
  controller.store.setState({ conversation: { ...conversation, turns } })
  await press('More tools')
  const items = page.getByRole('menuitem').elements() as HTMLElement[]
  // `textContent` joins the label and what stands beside it without a space, hence "skill2
  // questions".
  expect(items.map(({ textContent, title }) => `${textContent} | ${title}`)).toEqual([
    'Choose bars | ',
    'Gaps | Which gaps are open?',
    'Save this conversation as a skill2 questions | Ask the same of another instrument later',
    'New skill | A skill is a question that you write once and ask of any instrument',
  ])
  await page.getByRole('menuitem', { name: 'Save this conversation as a skill' }).click()
  // The name comes from the first question, without its question mark. The text numbers the
  // questions in the order they were asked. This is a draft in the editor, and nothing is saved
  // yet.
  expect(useSkillEditor.getState().draft).toEqual({
    name: 'How does it stand',
    text: '1. How does it stand?\n2. Where are the key levels?',
  })
  await press('More tools')
  await page.getByRole('menuitem', { name: 'Gaps', exact: true }).click()
  await expect.element(page.getByRole('textbox', { name: 'Question' })).toHaveValue('Which gaps are open?')
})

test('an "@" offers instruments with their codes, and the scripts and alerts of the user by their kind', async () => {
  useAgentPolicy.setState({ policy: { ...POLICY, features: { memberData: true } } })
  useAppStore.setState({ watchlist: [{ ...usStock('AAPL'), name: 'Apple', instrumentId: listUsStock('AAPL') }] })
  // The id on this device and the one in the cloud differ on purpose: the mention below has to
  // carry "s", the `cloudId`.
  const script = {
    id: 'own',
    cloudId: 's',
    title: 'Bands',
    kind: 'indicator',
    code: '',
    language: 'pine',
    createdAt: 1,
    updatedAt: 1,
  }
  useScriptStore.getState().addScript(script as SavedScript)
  const { controller } = await openPanel()
  const field = page.getByRole('textbox', { name: 'Question' })
  await field.fill('@')
  const options = page.getByRole('option')
  // The name and what stands beside it, joined without a space: the code for an instrument, the
  // kind for a script.
  await expect
    .poll(() => options.elements().map(({ textContent }) => textContent))
    .toEqual(['AppleAAPL', 'BandsScript'])
  await options.nth(1).click()
  // A space follows the name, so the user can write on at once.
  await expect.element(field).toHaveValue('@Bands ')
  expect(controller.store.getState().additions.mentions).toEqual([{ kind: 'script', id: 's', name: 'Bands' }])
})

test('conversations that are dropped on a project one right after the other all move there', async () => {
  const latestTurnAt = new Date().toISOString()
  const items = ['One', 'Two'].map((title) => ({ conversationId: title, title, latestTurnAt, turnCount: 1 }))
  vi.spyOn(chartAgentApi, 'conversations').mockResolvedValue({ items })
  const oil = { projectId: 'oil', title: 'Oil', conversationCount: 0 }
  vi.spyOn(chartAgentApi, 'projects').mockResolvedValue({ items: [oil] as never, unassignedConversationCount: 2 })
  // Answers with the project that was asked for, as if each move had worked.
  const move = vi.spyOn(chartAgentApi, 'moveConversation').mockImplementation(async (_, projectId) => ({ projectId }))
  await openPanel()
  await press('Conversations: New chat')
  const project = page.getByRole('button', { name: 'Oil', exact: true })
  await expect.element(project).toBeVisible()
  // Nothing is awaited between the two drops, so the second falls while the first move may still
  // be under way. It must not get lost.
  for (const title of ['One', 'Two']) {
    // Start and drop share one `DataTransfer`, as in a real drag. It is what can carry the
    // conversation from the row to the project.
    const dataTransfer = new DataTransfer()
    const row = page.getByRole('button', { name: title, exact: true }).element()
    // The events have to bubble, because React listens at the root and not at the row.
    row.dispatchEvent(new DragEvent('dragstart', { bubbles: true, dataTransfer }))
    project.element().dispatchEvent(new DragEvent('drop', { bubbles: true, cancelable: true, dataTransfer }))
  }
  await expect
    .poll(() => move.mock.calls)
    .toEqual([
      ['One', 'oil'],
      ['Two', 'oil'],
    ])
})

test('the history shows older conversations, gives one another name, and begins one in a project', async () => {
  // The title doubles as the id. "Older" lies in the project Oil and "Gone" has been deleted. The
  // times count back from now, so the days that are left don't depend on when the test runs.
  const summary = (title: string, day: number): ConversationSummary => {
    const latestTurnAt = new Date(Date.now() - day * DAY_MS).toISOString()
    return {
      conversationId: title,
      title,
      latestTurnAt,
      turnCount: 1,
      ...(title === 'Older' && { projectId: 'oil' }),
      ...(title === 'Gone' && { deletedAt: latestTurnAt }),
    }
  }
  // One function for three lists: the deleted conversations, the first page with its cursor, and
  // the page that this cursor leads to.
  vi.spyOn(chartAgentApi, 'conversations').mockImplementation(async (cursor, _signal, { deleted } = {}) => {
    if (deleted) return { items: [summary('Gone', 2)] }
    return cursor ? { items: [summary('Older', 3)] } : { items: [summary('Newer', 1)], nextCursor: 'more' }
  })
  const projects = ['Oil', 'Gold'].map((title) => ({ projectId: title.toLowerCase(), title, conversationCount: 0 }))
  vi.spyOn(chartAgentApi, 'projects').mockResolvedValue({ items: projects as never, unassignedConversationCount: 0 })
  const rename = vi.spyOn(chartAgentApi, 'renameConversation').mockImplementation(async (_id, title) => ({ title }))
  const { begin } = await openPanel()
  await press('Conversations: New chat')
  await press('Show more')
  // "Older" is on the second page, so it can be found only after "Show more".
  await press('Actions for Older')
  const items = page.getByRole('menuitem').elements()
  // The conversation is already in Oil, so the menu offers to move it to Gold or to take it out,
  // but not to move it to Oil.
  expect(items.map(({ textContent }) => textContent)).toEqual([
    'Rename',
    'Move to Gold',
    'Take out of project',
    'Delete',
  ])
  await page.getByRole('menuitem', { name: 'Rename' }).click()
  const name = page.getByRole('textbox', { name: 'Conversation name' })
  await expect.element(name).toHaveValue('Older')
  await name.fill('Oldest')
  await press('Save')
  // The list shows the new name without being read again by hand, and the service was told once.
  await expect.element(page.getByRole('button', { name: 'Oldest', exact: true })).toBeVisible()
  expect(rename).toHaveBeenCalledExactlyOnceWith('Older', 'Oldest')

  await press('Recently deleted')
  // Deleted two days ago with 28 days left, which makes 30 days in all.
  await expect.element(page.getByText('Gone28 days left')).toBeVisible()
  await press('Back to the conversations')
  await press('New chat in Oil')
  // The project's id goes to the controller, not its title.
  expect(begin).toHaveBeenCalledExactlyOnceWith('oil')
})
