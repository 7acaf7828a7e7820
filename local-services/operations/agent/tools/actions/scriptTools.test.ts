/*
 * Has an answer call one script tool and checks what the user gets: an action at once, an action
 * after a click, or a refusal. openScripts starts the services, stores three scripts through the
 * sync route and hands out propose, which each test uses for its calls. The call and the refusal
 * pass between propose and the answering function through two shared variables, so calls have to
 * be awaited one after another.
 */
import { expect, test } from 'vitest'
import { AgentClient, chartOf, openAgent, question } from '#local-services/operations/agent/agent.testing.ts'
import { OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import type { ScriptSyncResponse } from '#packages/core/wire/scriptSync.ts'

/** A user with some scripts. `propose` has the answer call a tool, with words of the question as its quote. */
async function openScripts() {
  // propose sets the call before it asks, and the answering function reads it when the question
  // arrives. The refusal goes the other way, and is emptied by a call that succeeds.
  let call: [tool: string, args: object] = ['', {}]
  let refusal = ''
  const agent = await openAgent(async (answering) => {
    const outcome = await answering.call(...call)
    refusal = outcome.ok ? '' : outcome.reason
    answering.write('Done.')
  })
  // Two of the titles differ in case alone, which makes "twin" ambiguous, while "trend" still
  // finds a single script.
  const scripts = ['Trend', 'Twin', 'TWIN'].map((title) => ({
    localId: title,
    title,
    code: `//@version=5\nindicator("${title}")\nplot(close)`,
    kind: 'indicator',
  }))
  const sync = { token: agent.token, body: { scripts, deletedCloudIds: [] } }
  const { created } = await agent.services.call<ScriptSyncResponse>(OPERATIONS_ROUTES.scriptsSync, sync)
  const context = chartOf(agent.services, '600519.SH')

  async function propose(tool: string, args: object, user = agent): Promise<string> {
    call = [tool, { quote: 'do it', ...args }]
    const { action } = await user.answer(question({ question: 'Please do it', origin: 'typed', context }))
    // A refused call leaves the answer without an action, so the reason is returned in its place
    // and a test can look for words in it.
    if (!action) return refusal
    return `${action.type} ${action.requiresConfirmation ? 'after a click' : 'at once'}`
  }
  return { agent, propose, ids: created }
}

test('what can be taken back is done at once, and the rest after a click', async () => {
  const { propose } = await openScripts()
  const calls: [tool: string, args: object, outcome: string][] = [
    ['rename_script', { script: 'trend', newTitle: 'Up' }, 'script_manage at once'],
    ['run_script', { script: 'Trend' }, 'script_run at once'],
    ['run_script', { script: 'Trend', target: 'editor' }, 'script_run after a click'],
    ['delete_scripts', { scripts: ['Trend'] }, 'script_manage after a click'],
  ]
  // The calls run in turn on one user. The rename is not carried out here, so "Trend" is still
  // found by the calls that follow it.
  for (const [tool, args, outcome] of calls) expect(await propose(tool, args)).toBe(outcome)
})

test('a strategy that the user has installed runs like an own one, and stays as its author wrote it', async () => {
  const { agent, propose } = await openScripts()
  const code = 'strategy("Swing")\nstrategy.entry("L", strategy.long)'
  const installed = { id: 'installed_community_1', title: 'Swing', code, kind: 'strategy' }
  const account = await agent.services.register()
  const user = new AgentClient(agent.services, account)
  // The script is put among the installed ones and not among the user's own. This is why running
  // finds it and renaming does not.
  agent.services.operations.documentsOf(account.id).put('store', 'strategyLibrary', { __data: [installed] })
  expect(await propose('run_script', { script: 'swing' }, user)).toBe('script_run at once')
  expect(await propose('rename_script', { script: 'swing', newTitle: 'Mine' }, user)).toContain('no such script')
})

test('a script is named without doubt, and is its user’s own', async () => {
  const { agent, propose, ids } = await openScripts()
  // The title fits two scripts, so the refusal has to ask for an id. The next call gives one and
  // passes.
  expect(await propose('delete_scripts', { scripts: ['twin'] })).toContain('Name one by its id')
  expect(await propose('delete_scripts', { scripts: [ids[1]] })).toBe('script_manage after a click')
  // The same id fails for another user, because the lookup reads the documents of whoever asks.
  const stranger = await agent.other()
  expect(await propose('delete_scripts', { scripts: [ids[1]] }, stranger)).toContain('no such script')
})
