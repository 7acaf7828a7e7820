/*
 * Runs the agent's script kits on a page with a library of two scripts and a service behind it,
 * and checks both the outcome that ends up in the turn and what the stores hold afterwards. Each
 * test starts with openLibrary, whose act function builds a turn, answers its receipts and
 * executes the kit. The tests then change titles, texts or the editor between the steps to see
 * which actions and undos are refused.
 */
import { expect, test } from 'vitest'
import type { JournaledActionKit } from '#agent/actions/journal/createJournaledActionKit.ts'
import { readJournal } from '#agent/actions/journal/JournalRecords.ts'
import { applyReceipt, type ActionReceipt } from '#packages/core/agent/actions/ActionReceipt.ts'
import type { AgentAction } from '#packages/core/agent/actions/AgentAction.ts'
import { actionIdOf } from '#packages/core/agent/actions/agentLayer.ts'
import { turnStatusForActionState } from '#packages/core/agent/actions/planTurn.ts'
import type { ScriptManage } from '#packages/core/agent/actions/scriptActions.ts'
import { sampleTurn } from '#packages/core/agent/samples.testing.ts'
import type { Turn } from '#packages/core/agent/Turn.ts'
import { sha256Hex } from '#packages/core/math/sha256Hex.ts'
import { COMMUNITY_ROOT } from '#packages/core/wire/community.ts'
import { OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import type { ScriptVersion } from '#packages/core/wire/scriptSync.ts'
import { StrategyCatalog } from '#scripts/library/catalog/StrategyCatalog.ts'
import { loadPersistedScripts } from '#scripts/library/store/loadPersistedScripts.ts'
import { useScriptStore } from '#scripts/library/store/ScriptStore.ts'
import { useRealService } from '#services/auth/session.testing.ts'
import { success, until, type TestPage } from '#services/page.testing.ts'
import { openCloudPage } from '#state/cloud.testing.ts'
import { pineRunKit } from '#agent/actions/scripts/drafts/pineRun.ts'
import { scriptRunKit } from '#agent/actions/scripts/runs/scriptRun.ts'
import { communityInstallKit } from './communityInstall.ts'
import { scriptManageKit } from './scriptManage.ts'
import { scriptSaveKit } from './scriptSave.ts'

const world = useRealService()
/**
 * Called anew for each look, since a state object that was read earlier does not show later
 * changes.
 */
const store = useScriptStore.getState
const { signal } = new AbortController()

/** A page with the scripts "A" and "B", which the service has as well. */
async function openLibrary() {
  const account = await world.service.register('mobile')
  const page = await openCloudPage(world.service, account)
  await readJournal()
  await loadPersistedScripts()
  for (const title of ['A', 'B']) StrategyCatalog.addScript({ title, code: `// ${title}`, kind: 'indicator' })
  // The items of an action name scripts by cloudId, so the library has to be synced before a test
  // can use one.
  await sync()

  /** Carries out the action of a new turn, whose receipts the service takes. */
  async function act<Payload>(kit: JournaledActionKit<Payload>, fields: Partial<AgentAction>) {
    // A fresh id for each turn keeps repeated actions of one test apart, such as the two installs
    // of the same script.
    const id = crypto.randomUUID()
    const proposed = sampleTurn(undefined, { id, status: 'pending_action' })
    const base = { id: actionIdOf(id), state: 'pending', contextHash: proposed.contextHash } as const
    // Reassigned with each receipt, so outcome and undo see the state as last reported.
    let turn: Turn = {
      ...proposed,
      action: { ...base, type: 'script_manage', requiresConfirmation: true, ...fields },
    }
    // Plays the service's part: the receipt is applied to the action, and the turn's status
    // follows from the action's new state.
    page.answer(`chart-agent/turns/${id}/actions/receipt`, ({ body }) => {
      const action = applyReceipt(turn.action!, body as ActionReceipt)
      turn = { ...turn, action, status: turnStatusForActionState(action.state) }
      return success(turn)
    })
    await kit.execute(turn, { signal, confirmed: true })
    return {
      // Joins the state, the error code and one word per item: a rename refused for its title
      // reads "failed script_name_duplicate script_name_duplicate", where the first code is the
      // action's and the second its item's.
      outcome: () => {
        const { state, errorCode, itemResults = [] } = turn.action!
        return [state, errorCode, ...itemResults.map((item) => item.errorCode ?? item.status)].filter(Boolean).join(' ')
      },
      undo: () => kit.undo(turn, signal),
    }
  }
  const manage = (scriptManage: ScriptManage) => act(scriptManageKit, { type: 'script_manage', scriptManage })
  return { account, page, act, manage }
}

async function sync(): Promise<void> {
  // A sync that is already running is waited for first, and the second wait covers one that is
  // still running when syncToCloud returns.
  await until(() => store().cloudSyncStatus !== 'syncing')
  await store().syncToCloud()
  await until(() => store().cloudSyncStatus !== 'syncing')
}

function scriptCalled(title: string) {
  const script = store().savedScripts.find((other) => other.title === title)!
  return { ...script, item: { scriptId: script.cloudId!, title } }
}

/**
 * Sorted, so that the expectations do not depend on the order in the store.
 */
const titles = () =>
  store()
    .savedScripts.map(({ title }) => title)
    .toSorted()

test('a script gets a title that no other has, and its old one back', async () => {
  const { manage } = await openLibrary()
  const { item } = scriptCalled('A')
  const rename = (newTitle: string) => manage({ op: 'rename', items: [{ ...item, newTitle }] })

  const first = await rename('Trend')
  expect(titles()).toEqual(['B', 'Trend'])
  await first.undo()
  expect({ outcome: first.outcome(), titles: titles() }).toEqual({ outcome: 'undone undone', titles: ['A', 'B'] })

  // B is the title of the other script, so the rename is refused before anything is written.
  expect((await rename('B')).outcome()).toBe('failed script_name_duplicate script_name_duplicate')
})

// In the first case Trend has become Mine, which undo must not overwrite. In the second B has
// taken the freed title A, so giving it back would make two scripts of that name.
test.each([
  { name: 'has given it since', renamed: 'Trend', title: 'Mine', refusal: 'renamed', titles: ['B', 'Mine'] },
  { name: 'has given another script', renamed: 'B', title: 'A', refusal: 'old name', titles: ['A', 'Trend'] },
])('no undo touches the title that the user $name', async ({ renamed, title, refusal, titles: left }) => {
  const { manage } = await openLibrary()
  const rename = await manage({ op: 'rename', items: [{ ...scriptCalled('A').item, newTitle: 'Trend' }] })
  store().updateScript(scriptCalled(renamed).id, { title })
  await expect(rename.undo()).rejects.toThrow(refusal)
  // A refused undo leaves the action applied and both titles as the user left them.
  expect({ outcome: rename.outcome(), titles: titles() }).toEqual({ outcome: 'applied applied', titles: left })
})

test('what is there is deleted, and what is gone is told', async () => {
  const { manage } = await openLibrary()
  const gone = { scriptId: 'gone', title: 'C' }
  // One item that is missing does not stop the other: the action counts as applied, and the items
  // read script_not_on_device and applied in their order.
  const { outcome } = await manage({ op: 'delete', items: [gone, scriptCalled('A').item] })
  expect({ outcome: outcome(), titles: titles() }).toEqual({
    outcome: 'applied script_not_on_device applied',
    titles: ['B'],
  })
})

test('a script that has changed since the answer, or is being changed, is not deleted', async () => {
  const { manage } = await openLibrary()
  const { id, code, item } = scriptCalled('A')
  const remove = async () => {
    // The hash is of the text at the start, which code keeps while the store changes.
    const { outcome } = await manage({ op: 'delete', items: [{ ...item, sourceSha256: sha256Hex(code) }] })
    return outcome()
  }
  const outcomes = []
  // Three reasons for the same refusal follow in turn: another text, then the old text under
  // another title, then both as before but with unsaved typing in the editor.
  store().updateScript(id, { code: '// second' })
  outcomes.push(await remove())
  store().updateScript(id, { code, title: 'Keep' })
  outcomes.push(await remove())
  store().updateScript(id, { title: 'A' })
  useScriptStore.setState({ currentScriptId: id, currentCode: '// typing' })
  outcomes.push(await remove())
  expect({ outcomes, titles: titles() }).toEqual({
    outcomes: Array.from({ length: 3 }, () => 'failed script_changed script_changed'),
    titles: ['A', 'B'],
  })
})

test('an earlier text comes back, also into the editor, but never over unsaved text', async () => {
  const { account, manage } = await openLibrary()
  const { item, id } = scriptCalled('A')
  store().updateScript(id, { code: '// second' })
  await sync()
  const path = `${OPERATIONS_ROUTES.scripts}/${item.scriptId}/versions`
  const versions = () => world.service.call<ScriptVersion[]>(path, { token: account.token })
  // The first version listed holds the text from before the change, as the restore below shows.
  const [version] = await versions()
  const restore = () => manage({ op: 'restore_version', items: [{ ...item, versionId: version!.id }] })
  const look = () => ({ saved: scriptCalled('A').code, editor: store().currentCode })

  // Unsaved typing in the editor blocks the restore, and neither the saved text nor the typing is
  // touched.
  useScriptStore.setState({ currentScriptId: id, currentCode: '// typing' })
  expect((await restore()).outcome()).toBe('failed script_changed script_changed')
  expect(look()).toEqual({ saved: '// second', editor: '// typing' })

  // Now the editor holds the saved text, so nothing unsaved is in the way and the restore writes
  // both.
  useScriptStore.setState({ currentCode: '// second' })
  expect((await restore()).outcome()).toBe('applied applied')
  expect(look()).toEqual({ saved: '// A', editor: '// A' })
  await sync()
  // The text that was replaced can be brought back as well.
  expect((await versions()).length).toBe(2)
})

/** A turn of the conversation with a script that an answer has written. */
function answerWithScript(page: Pick<TestPage, 'answer'>, source: string) {
  const id = crypto.randomUUID()
  const sourceSha256 = sha256Hex(source)
  const draft = { draftId: id, language: 'pine', kind: 'indicator', source, sourceSha256, validationState: 'compiled' }
  const turn = { ...sampleTurn(undefined, { id }), pineDraft: draft }
  // The fields returned below carry the id and the hash but not the text, which is to be had from
  // this answer.
  page.answer(`chart-agent/turns/${id}`, () => success(turn))
  return { kind: 'indicator', draftTurnId: id, sourceSha256 } as const
}

test('a script of the agent is saved, and deleted again as long as nobody has changed it', async () => {
  const { page, act } = await openLibrary()
  const draft = answerWithScript(page, '// New')
  const save = () => {
    return act(scriptSaveKit, { type: 'script_save', scriptSave: { mode: 'create', title: 'New', ...draft } })
  }
  const first = await save()
  expect({ outcome: first.outcome(), titles: titles() }).toEqual({ outcome: 'applied', titles: ['A', 'B', 'New'] })
  await first.undo()
  expect(titles()).toEqual(['A', 'B'])

  const second = await save()
  // The saved text no longer matches the agent's, so undo refuses and the script stays.
  store().updateScript(scriptCalled('New').id, { code: '// New and mine' })
  await expect(second.undo()).rejects.toThrow('changed')
  expect(titles()).toEqual(['A', 'B', 'New'])
})

test('a script of the agent takes the place of one that is as the agent has seen it', async () => {
  const { page, act } = await openLibrary()
  const draft = answerWithScript(page, '// Better')
  const { item, id } = scriptCalled('A')
  const overwrite = (changes: object = {}) => {
    // The hash of the text that the agent saw in A; the overwrite depends on the saved script
    // still having it.
    const target = { targetScriptId: item.scriptId, targetSourceSha256: sha256Hex('// A') }
    const scriptSave = { mode: 'overwrite' as const, title: 'A', ...draft, ...target, ...changes }
    return act(scriptSaveKit, { type: 'script_save', scriptSave })
  }
  // The draft's text is "// Better", so a hash of "// Other" does not match it.
  expect((await overwrite({ sourceSha256: sha256Hex('// Other') })).outcome()).toBe('failed source_mismatch')
  useScriptStore.setState({ currentScriptId: id, currentCode: '// typing' })
  expect((await overwrite()).outcome()).toBe('failed script_changed')
  useScriptStore.setState({ currentCode: '// A' })
  expect((await overwrite()).outcome()).toBe('applied')
  expect({ saved: scriptCalled('A').code, editor: store().currentCode }).toEqual({
    saved: '// Better',
    editor: '// Better',
  })
  // The same overwrite fails the second time, since A now holds the new text and no longer the one
  // of targetSourceSha256.
  expect((await overwrite()).outcome()).toBe('failed script_changed')
})

test('a script is not run in the studio while that holds unsaved text of it', async () => {
  const { act } = await openLibrary()
  const { item, id, code, kind } = scriptCalled('A')
  // The saved text still matches the hash, so the typing in the editor is what causes the refusal.
  useScriptStore.setState({ currentScriptId: id, currentCode: '// typing' })
  const scriptRun = { ...item, kind, sourceSha256: sha256Hex(code), target: 'editor', mode: 'run' } as const
  const { outcome } = await act(scriptRunKit, { type: 'script_run', scriptRun })
  expect({ outcome: outcome(), editor: store().currentCode }).toEqual({
    outcome: 'failed script_changed',
    editor: '// typing',
  })
})

test("a run waits until its chart is shown again, whether the script is the user's or the agent's", async () => {
  const { page, act } = await openLibrary()
  const { item, code, kind } = scriptCalled('A')
  const sourceSha256 = sha256Hex(code)
  // With sandbox as the target, pineRunKit skips its check for the studio chart and gets as far as
  // demandActionChart.
  const run = { kind, sourceSha256, target: 'sandbox', mode: 'run' } as const
  const pineDraft = { draftId: 'a', language: 'pine', source: code, sourceSha256, validationState: 'compiled' } as const
  page.answer('chart-agent/turns/draft', () => success(sampleTurn(undefined, { id: 'draft', pineDraft })))
  const pineRun = { ...run, draftTurnId: 'draft', draftId: 'a' }
  // The promise itself rejects, with a text for the user, instead of ending in a failed outcome.
  await expect(act(scriptRunKit, { type: 'script_run', scriptRun: { ...run, ...item } })).rejects.toThrow(
    'Go back to it',
  )
  await expect(act(pineRunKit, { type: 'pine_run', pineRun })).rejects.toThrow('Go back to it')
})

test('a script of the community is installed once, and the undo removes it', async () => {
  const { act } = await openLibrary()
  // The script is published by a second account, not the one whose library is open.
  const author = await world.service.register('mobile')
  const published = {
    title: 'Waves',
    code: '//@version=5\nindicator("Waves")\nplot(close)',
    description: 'Up and down',
  }
  const { id } = await world.service.call<{ id: string }>(`${COMMUNITY_ROOT}/my/scripts`, {
    token: author.token,
    body: published,
  })
  const communityInstall = { scriptId: id, title: 'Waves', kind: 'indicator' as const }
  const install = () => act(communityInstallKit, { type: 'community_install', communityInstall })
  // Looks the copy up by the key under which an install files it, community_ and the script's id.
  const copy = () => StrategyCatalog.getByLegacyId(`community_${id}`)

  const first = await install()
  expect({ outcome: first.outcome(), code: copy()?.code }).toEqual({ outcome: 'applied', code: published.code })
  expect((await install()).outcome()).toBe('failed already_installed')
  await first.undo()
  expect(copy()).toBeUndefined()
})
