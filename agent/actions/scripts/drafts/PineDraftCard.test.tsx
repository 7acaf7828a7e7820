/*
 * Renders the draft card in a browser and checks the text it shows, the requests it hands to the
 * runner and the messages of saving and opening. A helper builds a turn around a draft, gives the
 * card fake script requests through the context and returns a reader of the visible lines. The
 * command module is mocked, so each case decides how a command ends. Texts are compared in
 * English, which is set before each test.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { page } from 'vitest/browser'
import { ActionRunnerContext, type ActionRunning } from '#agent/actions/running/ActionRunnerContext.ts'
import { speak } from '#app/i18n/speak.testing.ts'
import '#app/kit/theme/theme.testing.ts'
import type { PineDraft } from '#packages/core/agent/pineDraft.ts'
import { sampleTurn } from '#packages/core/agent/samples.testing.ts'
import { PineDraftCard } from './PineDraftCard.tsx'

/** Stand for the studio. */
const commands = vi.hoisted(() => ({ importPineDraft: vi.fn(), savePineDraft: vi.fn() }))
// Vitest moves this call above the imports, so its factory may use `commands` only because
// `vi.hoisted` creates them just as early. The card loads this module when a command starts, and
// gets the mocks then.
vi.mock('./pineDraftCommands.ts', () => commands)

beforeEach(() => speak('en'))

const SOURCE = '//@version=5\nstrategy("A")\nplot(close)'

async function openCard(changes: Partial<PineDraft>) {
  // Nothing here blocks a button, so a disabled one can only come from the card's own state or the
  // turn.
  const scripts = { disabled: false, canWrite: () => true, run: vi.fn(), fix: vi.fn(), refine: vi.fn() }
  const draft = { draftId: 'a', language: 'pine', source: SOURCE, sourceSha256: 'a'.repeat(64), ...changes }
  const turn = sampleTurn(undefined, { pineDraft: draft as PineDraft })
  const screen = await render(
    <ActionRunnerContext value={{ scripts } as unknown as ActionRunning}>
      <PineDraftCard turn={turn} />
    </ActionRunnerContext>,
  )
  // `innerText` leaves out what isn't rendered, so code in a closed fold doesn't count as a line.
  const lines = () => (screen.container as HTMLElement).innerText.split('\n').filter((line) => line.trim())
  return { scripts, turn, lines, screen }
}

const press = (name: string) => page.getByRole('button', { name, exact: true }).click()

test('a script of the agent says what its check has found, and can be run', async () => {
  const strategy = { orders: 14, closedTrades: 7 }
  const check = { stage: 'run', bars: 500, plots: 1, strategy } as const
  const { scripts, turn, lines, screen } = await openCard({ kind: 'strategy', validationState: 'compiled', check })
  expect(lines()).toEqual([
    'Strategy',
    'Checked',
    'It runs · bars: 500 · orders: 14 · closed trades: 7',
    'View the code · lines: 3',
    'Backtest',
    'Open in the studio',
  ])
  await press('Backtest')
  expect(scripts.run).toHaveBeenCalledExactlyOnceWith(turn)
  await screen.unmount()
  // Without a strategy the summary gives the number of plots, 2 here, in place of orders and
  // closed trades.
  const synthetic = { stage: 'run', bars: 500, plots: 2, dataSource: 'synthetic' } as const
  const indicator = await openCard({ validationState: 'compiled', check: synthetic })
  expect(indicator.lines().slice(0, 3)).toEqual([
    'Indicator',
    'Checked on made-up bars',
    'It runs on made-up bars · bars: 500 · lines: 2',
  ])
})

test('a script with a mistake leads to its line, and the agent can mend or change it', async () => {
  const errors = [{ type: 'runtime' as const, message: 'Too slow', line: 3 }]
  const check = { stage: 'run' as const, bars: 0, plots: 0, errors }
  const { scripts, turn, lines } = await openCard({ validationState: 'check_failed', check })
  expect(lines().slice(0, 4)).toEqual(['Indicator', 'Has errors', 'The script has errors:', 'Line 3: Too slow'])
  await press('Line 3: Too slow')
  // The code was folded until now, so its third line appears only if pressing the error has opened
  // it.
  await expect.poll(lines).toContain('plot(close)')
  await press('Fix it')
  // The error's `type` is dropped on the way, and the missing column is left out rather than
  // passed as undefined.
  expect(scripts.fix).toHaveBeenCalledExactlyOnceWith(turn, [{ line: 3, message: 'Too slow' }])
  await press('More')
  const items = page.getByRole('menuitem')
  // With an error to fix, the fixing button takes the main place and running moves into the menu.
  expect(items.elements().map(({ textContent }) => textContent)).toEqual([
    'Run',
    'Save to your scripts',
    'Change the script',
  ])
  await items.last().click()
  expect(scripts.refine).toHaveBeenCalledExactlyOnceWith(turn)
})

const never = () => new Promise(() => {})
/**
 * An AbortError without a press on Stop is how a command tells that the user kept the editor's
 * text.
 */
const keep = () => Promise.reject(new DOMException('Kept', 'AbortError'))

test('a script says how it was opened or saved, and what has become of either when it was stopped', async () => {
  const { lines } = await openCard({ validationState: 'compiled', check: { stage: 'run', bars: 500, plots: 1 } })
  const open = () => press('Open in the studio')
  const save = async () => {
    await press('More')
    await page.getByRole('menuitem', { name: 'Save to your scripts' }).click()
  }
  const { importPineDraft, savePineDraft } = commands
  // All rows run on one card, so each also shows that the command before it has left the card
  // ready for another. Neighbouring rows expect different texts, so a poll can't pass on what the
  // previous row left behind.
  for (const [start, command, reply, told] of [
    [open, importPineDraft, async () => ({}), 'Opened in the studio'],
    [open, importPineDraft, keep, 'The text in the editor was kept'],
    [open, importPineDraft, never, undefined],
    [save, savePineDraft, async () => ({ state: 'saved' }), 'Saved to your scripts'],
    [save, savePineDraft, async () => ({ state: 'busy' }), 'Another save is under way'],
    [save, savePineDraft, keep, 'The text in the editor was kept, and nothing was saved'],
    [save, savePineDraft, never, 'Saving'],
  ] as const) {
    command.mockImplementation(reply)
    await start()
    if (told) await expect.poll(lines).toContain(told)
    // Only a command that never settles is still running here and has a Stop button.
    if (reply !== never) continue
    await press('Stop')
    await expect.poll(lines).toContain(start === save ? 'Saving was stopped' : 'Stopped')
  }
})
