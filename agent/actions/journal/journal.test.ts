/*
 * Runs a small kit that switches a theme against a simulated service, page and device, and checks
 * what the card would show after each turn of events. A command changes `workspace`, its receipt
 * goes to `accept`, and that moves `service` on; `look` then joins the workspace with the kit's
 * view. `reload` begins a new page on the same `device`, so whatever survives it must have come
 * from storage or the service. Passing `proposed()` in place of `service` plays a page whose copy
 * of the turn is out of date.
 */
import { beforeEach, expect, test } from 'vitest'
import { receiptOf, applyReceipt, type ActionReceipt } from '#packages/core/agent/actions/ActionReceipt.ts'
import type { AgentAction } from '#packages/core/agent/actions/AgentAction.ts'
import { actionIdOf } from '#packages/core/agent/actions/agentLayer.ts'
import { turnStatusForActionState } from '#packages/core/agent/actions/planTurn.ts'
import { sampleTurn, TURN_ID } from '#packages/core/agent/samples.testing.ts'
import type { Turn } from '#packages/core/agent/Turn.ts'
import { startFresh } from '#packages/core/lifetime/startFresh.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { adoptCredentials, announceAuthIdentityChange } from '#services/auth/credentials.ts'
import { noAnswer, openTestPage, success, type TestPage } from '#services/page.testing.ts'
import { persistenceManager } from '#state/persistence/PersistenceManager.ts'
import { muteLog, TestDevice } from '#state/persistence/storage.testing.ts'
import { createJournaledActionKit } from './createJournaledActionKit.ts'
import { journalRecords, readJournal, writeRecord } from './JournalRecords.ts'

const RECEIPT = `chart-agent/turns/${TURN_ID}/actions/receipt`

/** The setting that the agent changes from "light" to "dark", the service's copy of the turn, and what goes wrong. */
let workspace: { theme: string; writes: number }
/**
 * Replaced by `accept`, never altered in place, so a turn taken from it earlier stays as it was.
 */
let service: Turn
let device: TestDevice
let page: TestPage
/** Ends the command at this moment, as a closed page does. */
let closesAt: 'before' | 'after' | undefined

/**
 * Each call gives a new copy with the same turn and action ids, so all copies share one record in
 * the journal.
 */
const proposed = () => {
  const turn = sampleTurn(undefined, { status: 'pending_action' })
  const action: AgentAction = {
    type: 'theme_change',
    id: actionIdOf(TURN_ID),
    state: 'pending',
    contextHash: turn.contextHash,
    requiresConfirmation: false,
  }
  return { ...turn, action }
}

/**
 * Plays the service's side: it applies the receipt to its own copy and answers with the turn that
 * results.
 */
function accept({ body }: { body: unknown }): Response {
  const receipt = body as ActionReceipt
  const action = applyReceipt(service.action!, receipt)
  service = { ...service, action, status: turnStatusForActionState(action.state) }
  return success(service)
}

beforeEach(async () => {
  page = await openTestPage()
  page.answer(RECEIPT, accept)
  workspace = { theme: 'light', writes: 0 }
  service = proposed()
  device = new TestDevice()
  closesAt = undefined
  // Comes last, since it opens a tab of the new device and reads the journal from it.
  await reload()
})

/** The page anew, with what the device has kept. */
async function reload(userId = 'ada'): Promise<void> {
  // The order matters: the storage is opened, then the account chooses its namespace, and only
  // then can that account's journal be read.
  startFresh()
  persistenceManager.open(device.openTab())
  signIn(userId)
  await readJournal()
}

function signIn(userId: string): void {
  adoptCredentials(userId, 'token')
  useAuthStore.setState({ isLoggedIn: true })
  // The stored records belong to an account. Without this step a second user would go on working
  // in the first one's namespace.
  persistenceManager.setNamespace(userId)
  announceAuthIdentityChange('test')
}

const kit = createJournaledActionKit<string, string, object>({
  prefix: 'theme',
  type: 'theme_change',
  payload: () => 'dark',
  undoable: () => true,
  async run({ payload, begin }) {
    // Comes before both places where the run can break off, so either one leaves an intent behind.
    await begin({}, workspace.theme)
    if (closesAt === 'before') throw new Error('closed')
    const before = workspace.theme
    write(payload)
    if (closesAt === 'after') throw new Error('closed')
    // The old theme is what `undo` will write back.
    return { objectIds: ['theme'], local: before }
  },
  async undo({ payload, local }) {
    // Checked before the write, so a refusal leaves the workspace untouched, as the kit expects of
    // an undo that throws.
    if (workspace.theme !== payload) throw new Error('The theme has changed since')
    write(local)
    return { objectIds: ['theme'] }
  },
  // The theme itself tells how the run ended: "dark" means that the change was made, "light" that
  // it never came about.
  judge: async ({ payload, before = 'light' }) =>
    workspace.theme === payload ? { objectIds: ['theme'], local: before } : { errorCode: 'not_applied' },
})

function write(theme: string): void {
  // The count reveals a change made twice, which the theme alone would not show.
  workspace = { theme, writes: workspace.writes + 1 }
}

/**
 * Nothing keeps the controller, so this signal never aborts.
 */
const { signal } = new AbortController()
const execute = (turn: Turn = proposed()) => kit.execute(turn, { signal, confirmed: true })

/** What the card goes by. The turn is the one that the page has loaded. */
function look(turn: Turn = service) {
  const { state, canUndo, receiptPending, recoveryRequired, canCleanup = false } = kit.inspect(turn)
  const open = { receiptPending, recoveryRequired, canCleanup }
  // Only the flags that are set are listed: a pending receipt with nothing to recover gives
  // ["receiptPending"].
  const flags = Object.entries(open).flatMap(([name, isSet]) => (isSet ? [name] : []))
  return { theme: workspace.theme, writes: workspace.writes, state, canUndo, flags }
}

const APPLIED = { theme: 'dark', writes: 1, state: 'applied', canUndo: true, flags: [] }

test('an action is done, reported and taken back, also after a reload', async () => {
  await execute()
  expect(look()).toEqual(APPLIED)
  await reload()
  expect(look()).toEqual(APPLIED)
  // The second write puts "light" back, hence two writes at the end.
  await kit.undo(service)
  expect(look()).toEqual({ theme: 'light', writes: 2, state: 'undone', canUndo: false, flags: [] })
})

test('an action that the user stops still tells the service how it has ended', async () => {
  const stop = new AbortController()
  const slow = createJournaledActionKit<string, undefined, null>({
    prefix: 'slow',
    type: 'theme_change',
    payload: () => 'dark',
    undoable: () => false,
    async run({ begin, signal }) {
      await begin(null)
      // Comes after `begin`, which would itself throw for a run already stopped. From here on, it
      // is up to the kind to notice the signal.
      stop.abort()
      return { errorCode: signal?.aborted ? 'stopped' : 'not_stopped' }
    },
    judge: async () => ({ errorCode: 'unknown' }),
  })
  await slow.execute(proposed(), { signal, confirmed: true, stopped: stop.signal })
  // The code arrives at the service although the run's signal was aborted, because the upload goes
  // by `signal` alone.
  expect(service.action).toMatchObject({ state: 'failed', errorCode: 'stopped' })
})

/** As other answers leave them: enough for the first ones to leave the journal's list. */
async function settleOthers(count: number): Promise<void> {
  // Needs a record to copy, so an action must have been executed before.
  const { entry } = journalRecords.getState().records.get(actionIdOf(TURN_ID))!
  const context = persistenceManager.captureNamespaceContext()
  for (let i = 0; i < count; i++) {
    const actionId = actionIdOf(crypto.randomUUID())
    await writeRecord(actionId, { prefix: 'theme', actionId, savedAt: Date.now(), entry }, context)
  }
}

test('an action is taken back after many others, and stays so', async () => {
  await execute()
  await settleOthers(30)
  await reload()
  expect(look()).toEqual(APPLIED)
  await kit.undo(service)
  const undone = { theme: 'light', writes: 2, state: 'undone', canUndo: false, flags: [] }
  // The page's turn still says pending, so "undone" can only come from the journal.
  expect(look(proposed())).toEqual(undone)
  await settleOthers(30)
  await reload()
  expect(look(proposed())).toEqual(undone)
})

test.each([
  ['before', { theme: 'light', writes: 0, state: 'failed', canUndo: false, flags: [] }],
  ['after', APPLIED],
] as const)('a page that closes %s the change finds out later how it ended', async (moment, ended) => {
  closesAt = moment
  // The error stands for the closed page and is of no interest; what counts is the record it
  // leaves.
  await execute().catch(() => {})
  await reload()
  expect(look()).toMatchObject({ state: 'pending', flags: ['receiptPending', 'recoveryRequired'] })
  // Trying again is refused while the outcome is open, or the theme could be written twice.
  await expect(execute()).rejects.toThrow('not clear how this action ended')
  // Judging finds "light" in the first case and reports a failure. In the second it finds "dark",
  // and the action becomes applied with its undo intact.
  await kit.resume(service)
  expect(look()).toEqual(ended)
})

test('a receipt that was cut off arrives later, and nothing happens twice', async () => {
  page.answer(RECEIPT, noAnswer)
  expect(await execute()).toMatchObject({ receiptPending: true })
  await reload()
  // The change is made but not confirmed, so there is no undo yet.
  expect(look()).toMatchObject({ state: 'applied', canUndo: false, flags: ['receiptPending'] })
  // The other tab still shows the button.
  await execute()
  page.answer(RECEIPT, accept)
  expect(await execute()).toMatchObject({ receiptPending: false, turn: { action: { state: 'applied' } } })
  expect(await execute()).toMatchObject({ turn: { action: { state: 'applied' } } })
  expect(look()).toEqual(APPLIED)
  // Each attempt sends the same key, so the service can tell a repeated receipt from a new one.
  const keys = page.requests.filter(({ route }) => route === RECEIPT).map(({ body }) => (body as ActionReceipt).key)
  expect(new Set(keys).size).toBe(1)
})

test('the device that comes second is told so, and cleans up its own copy', async () => {
  // The other device's outcome, as the service will show it. This device still starts from the
  // pending turn.
  const told = { ...proposed(), status: 'completed' as const }
  const elsewhere = { ...told, action: applyReceipt(told.action, receiptOf(told.action, 'applied')) }
  page.answer(RECEIPT, () => {
    const error = { code: 'CHART_AGENT_ACTION_CONFLICT', message: '', reason: 'action_settled' }
    return Response.json({ success: false, error }, { status: 409 })
  })
  page.answer(`chart-agent/turns/${TURN_ID}`, () => success(elsewhere))
  const result = await execute()
  expect(result).toMatchObject({ receiptPending: false, error: 'Another device has already settled this action' })
  expect(look(elsewhere)).toMatchObject({ state: 'applied', flags: ['canCleanup'] })
  await kit.undo(elsewhere)
  // The theme is back, yet the state stays "applied", because the other device's action still
  // stands. The single receipt request below shows that the cleanup isn't reported.
  expect(look(elsewhere)).toEqual({ theme: 'light', writes: 2, state: 'applied', canUndo: false, flags: [] })
  expect(page.requests.filter(({ route }) => route === RECEIPT)).toHaveLength(1)
})

test('an undo that is refused leaves the action as it was', async () => {
  await execute()
  // Set directly and not through `write`, so the count stays at 1 as in `APPLIED`.
  workspace.theme = 'sepia'
  await expect(kit.undo(service)).rejects.toThrow('The theme has changed since')
  expect(look()).toEqual({ ...APPLIED, theme: 'sepia' })
  workspace.theme = 'dark'
  await kit.undo(service)
  expect(look()).toMatchObject({ theme: 'light', state: 'undone' })
})

test('nothing is changed when it could not be written down first', async () => {
  muteLog()
  device.pageStore.fill()
  // Both places have to fail. Then `begin` rejects and the run never reaches its write.
  device.database.takeAway()
  await expect(execute()).rejects.toThrow('Nothing was changed')
  expect(look()).toMatchObject({ theme: 'light', writes: 0, state: 'pending' })
})

test('an outcome for which there is no room is remembered by the page that has it', async () => {
  muteLog()
  page.answer(RECEIPT, (request) => {
    // The room runs out only once the receipt is under way, so the intent could still be stored
    // but the confirmed outcome can't.
    device.pageStore.fill()
    device.database.before = (operation) => operation === 'set' && Promise.reject(new Error('No room'))
    return accept(request)
  })
  await execute()
  // Any other card's command reads the journal again.
  await readJournal()
  expect(look()).toEqual(APPLIED)
})

test("an outcome that arrives after a change of account reaches nobody else's journal", async () => {
  muteLog()
  page.answer(RECEIPT, (request) => {
    // The account changes while the answer is on its way. The service has accepted the receipt,
    // but the page may no longer note that down.
    signIn('bob')
    return accept(request)
  })
  await expect(execute()).rejects.toThrow('The account has changed')
  await readJournal()
  expect(kit.inspect(proposed())).toMatchObject({ state: 'pending', receiptPending: false, recoveryRequired: false })
  expect(device.textOf('bob', 'agent-action-journal')).toBeNull()
  await reload()
  // Back under the first account, the outcome is there and waits to be sent, as the confirmation
  // was never stored.
  expect(kit.inspect(proposed())).toMatchObject({ state: 'applied', receiptPending: true })
})

test('an action that needs no click runs once by itself, in the page that has heard it arrive', async () => {
  const turn = proposed()
  const runAlone = () => kit.execute(turn, { signal, confirmed: false })
  // Needing no click isn't enough: a turn that was merely loaded must not start by itself.
  await expect(runAlone()).rejects.toThrow('needs your confirmation')
  kit.registerFresh(turn)
  await runAlone()
  expect(look()).toEqual(APPLIED)
  const asking = { ...turn, action: { ...turn.action, requiresConfirmation: true } }
  expect(() => kit.registerFresh(asking)).toThrow('needs your confirmation')
})
