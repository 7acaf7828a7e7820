/*
 * Checks what the agent does with Pine scripts: writing and mending them, proposing a run, and
 * saving. The model is scripted: `follow` lays down its next replies and has to come before the
 * `ask` that uses them, while `asked` records the requests it got. `openWriter` starts a
 * conversation partner without a script, and `openDraft` builds on it with one sound script
 * already written. Later questions join that draft by passing its `conversationId`.
 */
import { expect, test } from 'vitest'
import { chartOf, openAgentWithModel, question } from '#local-services/operations/agent/agent.testing.ts'
import type { TurnRequest } from '#packages/core/agent/TurnRequest.ts'
import { OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import type { ScriptSyncResponse } from '#packages/core/wire/scriptSync.ts'

const strategy = (condition: string) => `//@version=5
strategy("Cross")
fast = ta.sma(close, 5)
slow = ta.sma(close, 20)
if ${condition}
    strategy.entry("L", strategy.long)`

const SOUND = strategy('ta.crossover(fast, slow)')

async function openWriter() {
  const { agent, model, services } = await openAgentWithModel()
  const context = chartOf(services, '600519.SH')
  // `fields` is spread last, so a test can replace the origin or the context.
  const ask = (text: string, fields: Partial<TurnRequest> = {}) =>
    agent.answer(question({ question: text, origin: 'typed', context, ...fields }))
  /** What the model has read since it was asked last. */
  const told = () =>
    model.asked
      .at(-1)!
      .body.messages.map(({ content }) => content)
      .join('\n')
  return { agent, model, services, ask, told }
}

/** The answer with a sound script. */
async function openDraft() {
  // One question uses up two replies: the call that writes the script, and the text that closes
  // the turn.
  const writer = await openWriter()
  writer.model.follow({ calls: [['write_pine_script', { code: SOUND }]] }, { text: 'It buys when the averages cross.' })
  return { ...writer, written: await writer.ask('Write a strategy that buys when two averages cross') }
}

test.each([
  { name: 'an unknown function', code: strategy('ta.crosses(fast, slow)'), error: 'ta.crosses' },
  { name: 'a syntax error', code: strategy('fast > (slow'), error: '"type":"parse"' },
])('the model reads of $name, and the script keeps it unless it is mended', async ({ code, error }) => {
  const { model, ask, told } = await openWriter()
  const write = (text: string) => ({ calls: [['write_pine_script', { code: text }]] as [string, object][] })
  model.follow(write(code), { text: 'Here it is.' })
  const { pineDraft } = await ask('Write a strategy')
  // The last request is the one after the tool call, so the compiler's message must have gone back
  // to the model in it.
  expect(told()).toContain(error)
  expect(pineDraft).toMatchObject({ source: code, validationState: 'check_failed', check: { stage: 'compile' } })

  // Here the model errs once and then writes the sound script within the same turn. The answer has
  // to carry the last draft and not the first.
  model.follow(write(code), write(SOUND), { text: 'Here it is.' })
  const mended = await ask('Write a strategy')
  expect(mended.pineDraft).toMatchObject({ kind: 'strategy', source: SOUND, validationState: 'compiled' })
  // Compiling alone would not give this number: the check also has to run the strategy and close a
  // trade.
  expect(mended.pineDraft!.check!.strategy!.closedTrades).toBeGreaterThan(0)
})

test('the button of a script proposes its run without a model', async () => {
  const { model, ask, written } = await openDraft()
  // Counted after the draft was written, so that only requests caused by the button would make a
  // difference.
  const asked = model.asked.length
  const { id, conversationId, pineDraft } = written
  const fields = { mode: 'pine_run', origin: 'direct', pineDraftTurnId: id, pineRunTarget: 'editor' } as const
  const { action } = await ask('Run it', { ...fields, conversationId })
  expect(model.asked.length).toBe(asked)
  // The proposal is bound to the exact text by its hash, besides the ids of the draft and of its
  // turn.
  const { draftId, sourceSha256 } = pineDraft!
  expect(action).toMatchObject({
    type: 'pine_run',
    pineRun: { draftTurnId: id, draftId, sourceSha256, kind: 'strategy', target: 'editor', mode: 'backtest' },
  })
})

test('a script that is to be changed is read first, with the errors that the user has seen', async () => {
  const { model, ask, told, written } = await openDraft()
  model.follow({ text: 'Done.' })
  // Names the turn that wrote the script and not the text, so the agent has to fetch the source
  // itself.
  const pineFix = { draftTurnId: written.id, errors: [{ line: 5, message: 'Too few trades' }] }
  await ask('Mend it', { mode: 'pine_strategy', origin: 'pine_fix', pineFix, conversationId: written.conversationId })
  // The messages carry the script as a JSON string, with line breaks and quotes escaped. The bare
  // source would not be found in them.
  expect(told()).toContain(JSON.stringify(SOUND))
  expect(told()).toContain('Too few trades')
})

// No draft exists in this conversation. The script travels in `entry`, and `entryScript` takes the
// place of a `draftTurnId`.
test("the errors of the studio's script come with its text", async () => {
  const { model, ask, told } = await openWriter()
  model.follow({ text: 'Done.' })
  const source = strategy('ta.crosses(fast, slow)')
  const errors = [{ line: 5, message: 'No such function' }]
  const script = { ref: 'code:a', kind: 'strategy', saved: false, dirty: false, sourceSha256: 'a', lines: 6, source }
  const data = { kind: 'script' as const, script, errors }
  const entry = { scene: 'script.error', intent: 'fix', dispatch: 'fill' as const, data }
  await ask('Mend it', { mode: 'pine_strategy', origin: 'pine_fix', pineFix: { entryScript: true, errors }, entry })
  expect(told()).toContain(JSON.stringify(source))
  expect(told()).toContain('No such function')
})

test('a script is saved as a new one at once, and over another after a click', async () => {
  const { agent, model, services, ask, written } = await openDraft()
  // The sound script plus one line, which is why overwriting it reports one changed line.
  const old = { localId: 'a', title: 'Old', code: `${SOUND}\nplot(fast)`, kind: 'strategy' }
  const body = { scripts: [old], deletedCloudIds: [] }
  // The old script must be synced first, or there would be nothing to overwrite.
  await services.call<ScriptSyncResponse>(OPERATIONS_ROUTES.scriptsSync, { token: agent.token, body })
  // Asks within the conversation of the draft, since the tool call itself names no script. The
  // `quote` repeats the user's words from the question.
  const save = async (args: object) => {
    model.follow({ calls: [['save_script', { quote: 'Save it', ...args }]] }, { text: 'Saved.' })
    const { action } = await ask('Save it', { conversationId: written.conversationId })
    return { waits: action!.requiresConfirmation, ...action!.scriptSave }
  }
  // The title comes from `strategy("Cross")` in the source, as the call gives none.
  expect(await save({})).toMatchObject({ waits: false, mode: 'create', title: 'Cross', draftTurnId: written.id })
  // "old" finds the script titled "Old", so the case of the letters does not matter.
  expect(await save({ overwrite: 'old' })).toMatchObject({
    waits: true,
    mode: 'overwrite',
    title: 'Old',
    changedLines: 1,
  })
})
