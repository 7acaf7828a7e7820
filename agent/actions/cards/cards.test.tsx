/*
 * Renders the cards in a real browser and checks what a user can see, press and reach by keyboard.
 * The first tests drive the shared card through waiting, expiry, running and settled states, with
 * a helper that supplies default props. The later ones mount the alert card and the chart marks
 * card, to check the undo question and the status line with its buttons.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { page, userEvent } from 'vitest/browser'
import { PriceAlertProposalCard } from '#agent/actions/alerts/PriceAlertProposalCard.tsx'
import { AnnotationCard } from '#agent/actions/chart-ops/cards/AnnotationCard.tsx'
import type { AnnotationView } from '#agent/actions/chart-ops/cards/annotationView.ts'
import type { ActionStatusKind } from '#agent/actions/kinds/ActionStatus.ts'
import '#agent/actions/registerActionKinds.ts'
import { speak } from '#app/i18n/speak.testing.ts'
import '#app/kit/theme/theme.testing.ts'
import type { AgentAction } from '#packages/core/agent/actions/AgentAction.ts'
import { sampleContext, sampleTurn, TURN_ID } from '#packages/core/agent/samples.testing.ts'
import { shapeIdOf } from '#packages/core/agent/actions/agentLayer.ts'
import type { Turn } from '#packages/core/agent/Turn.ts'
import { adoptCredentials } from '#services/auth/credentials.ts'
import { addAiLayerNotes } from '#state/agent/aiLayerRecords.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { openWorkspace } from '#state/workspace/workspace.testing.ts'
import { ActionCard, type ActionCardProps } from './ActionCard.tsx'

// The expectations compare English texts, so the language is set before each test.
beforeEach(() => speak('en'))

/**
 * The quote is what the first test expects to read on the card as the user's own words.
 */
const ACTION: AgentAction = {
  type: 'sample',
  id: 'a',
  state: 'pending',
  contextHash: '',
  requiresConfirmation: true,
  authority: { basis: 'question', quote: 'open MACD', reasons: [] },
}

/** A card that waits for the user, and what its buttons were asked for. */
async function openCard(changes: Partial<ActionCardProps> = {}) {
  const pressed: string[] = []
  // Buttons log their label instead of acting, so order and number of presses can be compared at
  // once.
  const button = (label: string) => ({ label, onClick: () => void pressed.push(label) })
  const props: ActionCardProps = {
    kind: 'sample',
    ariaLabel: 'Sample',
    status: { kind: 'awaiting_confirmation', action: 'sample' },
    action: ACTION,
    awaiting: true,
    busy: false,
    summary: 'Open MACD',
    primary: button('Apply'),
    secondary: button('Cancel'),
    children: <input aria-label="Name" />,
    ...changes,
  }
  // The changes are spread last into the props, so a test can also remove a default button by
  // passing undefined.
  const screen = await render(<ActionCard {...props} />)
  return { pressed, card: page.getByRole('region', { name: 'Sample' }), screen, props }
}

test('a waiting card is answered by Enter and Escape, but not from within its fields', async () => {
  const { pressed, card } = await openCard()
  await expect.element(card.getByText('You wrote "open MACD"')).toBeVisible()
  // The first Tab has to land on the card itself, since the keys pressed next are meant for the
  // card and not for a button in it.
  await userEvent.tab()
  await expect.element(card).toHaveFocus()
  await userEvent.keyboard('{Enter}')
  await userEvent.keyboard('{Escape}')
  await card.getByLabelText('Name').fill('x')
  await userEvent.keyboard('{Enter}')
  // The Enter typed in the field would show up as a second "Apply" here.
  expect(pressed).toEqual(['Apply', 'Cancel'])
})

test('the deadline counts down, and then folds the card without its buttons', async () => {
  const deadlineMs = Date.now() + 30_000
  const { pressed, card } = await openCard({ action: { ...ACTION, expiresAt: new Date(deadlineMs).toISOString() } })
  await expect.element(card.getByRole('timer')).toHaveTextContent('s left')
  // Moves the clock to the deadline, so that the card expires without a wait of 30 seconds. The
  // running countdown has to be seen before this.
  vi.spyOn(Date, 'now').mockReturnValue(deadlineMs)
  // Registered as a cleanup, so the clock is restored even when an expectation below fails.
  onTestFinished(() => void vi.restoreAllMocks())
  await expect.element(card.getByText('Open MACD · Expired')).toBeVisible()
  await expect.element(card.getByRole('button', { name: 'Apply' })).not.toBeInTheDocument()
  await userEvent.tab()
  // Enter confirmed a waiting card in the test above; on an expired one it must do nothing, even
  // though the Apply button is still passed in.
  await userEvent.keyboard('{Enter}')
  expect({ timers: card.getByRole('timer').elements().length, pressed }).toEqual({ timers: 0, pressed: [] })
})

test('while it runs, a card has no button that the undo is about to replace', async () => {
  // The button is handed over on purpose, to show that the card leaves it out while running.
  const apply = { label: 'Apply', onClick: vi.fn(), disabled: true }
  const status = { kind: 'running', action: 'sample' } as const
  const { card } = await openCard({ status, awaiting: false, busy: true, primary: apply })
  await expect.element(card.getByText('Open MACD · Running')).toBeVisible()
  expect(card.getByRole('button').elements()).toEqual([])
})

test('a settled card is one line with its undo, and opens again for a problem', async () => {
  const undo = { label: 'Undo', onClick: vi.fn() }
  const done = { status: { kind: 'applied', action: 'sample' }, awaiting: false, receiptAction: undo } as const
  // Settled cards start folded, which is why the field among the children isn't there yet.
  const { card, screen, props } = await openCard({ ...done, primary: undefined, secondary: undefined })
  await expect.element(card.getByLabelText('Name')).not.toBeInTheDocument()
  await card.getByRole('button', { name: 'Undo' }).click()
  expect(undo.onClick).toHaveBeenCalledOnce()
  // The button goes with the undo, and must not take the keyboard's place along.
  await expect.element(card).toHaveFocus()
  await card.getByRole('button', { name: 'Open MACD' }).click()
  await expect.element(card.getByLabelText('Name')).toBeVisible()
  // Folds the card again, so that the error alone accounts for its opening afterwards.
  await card.getByRole('button', { name: 'Open MACD' }).click()
  // Reuses the same props, so nothing but the error differs.
  await screen.rerender(<ActionCard {...props} error={{ text: 'The chart has changed' }} />)
  await expect.element(card.getByText('The chart has changed')).toBeVisible()
})

test('an alert that was set is deleted by a second click only', async () => {
  const commands: string[] = []
  const proposal = {
    instrumentId: 'i',
    symbol: 'AAPL',
    displaySymbol: 'AAPL',
    name: 'Apple',
    condition: 'indicator_cross',
    indicator: { timeframe: '1d', indicator: 'MACD', direction: 'golden' },
    frequency: 'once',
    channels: [],
  }
  // Built on the shared action, but already applied, which is the state that offers an undo.
  const action = { ...ACTION, type: 'create_price_alert', state: 'applied', alertProposal: proposal }
  await render(
    <PriceAlertProposalCard
      turn={{ id: 't', status: 'completed', action } as unknown as Turn}
      status={{ kind: 'applied', action: 'create_price_alert' }}
      busy={false}
      disabled={false}
      sync={undefined}
      error={undefined}
      onCommand={(command) => void commands.push(command)}
      onStop={() => undefined}
    />,
  )
  const card = page.getByRole('region', { name: 'New alert' })
  // Names are matched exactly, so a label that merely contains the word isn't pressed.
  const press = (name: string) => card.getByRole('button', { name, exact: true }).click()
  await expect.element(card.getByText('Alert on Apple AAPL: Daily · MACD golden cross')).toBeVisible()
  await press('Undo')
  // Keep withdraws the question, so the next Undo has to ask again instead of going through as a
  // second click.
  await press('Keep')
  await press('Undo')
  // Asking and declining must not send a command; only the confirming button below does.
  expect(commands).toEqual([])
  await press('Delete alert')
  expect(commands).toEqual(['undo'])
})

test('the marks of an answer say in one line how they stand, and can be hidden', async () => {
  await openWorkspace()
  // The marks belong to an indicator's pane, so that indicator has to be on the chart.
  useAppStore.setState({ indicators: [{ id: 'rsi', type: 'RSI' }] as never })
  adoptCredentials('ada', 'token')
  // The view below refers to the note by this same id, which ties the card to the stored mark.
  const note = { id: shapeIdOf(TURN_ID, 1), kind: 'hline', value: 70 } as const
  const { instrumentId } = sampleContext()
  const target = { pane: 'indicator', indicatorId: 'RSI' } as const
  const series = { instrumentId, interval: '1d', adjustment: 'qfq', createdAt: Date.now() } as const
  await addAiLayerNotes({ ...series, turnId: TURN_ID, opIndex: 0, target, notes: [note] })
  // The plain case: one mark that can be undone. Each row of the table below overrides only what
  // it is about.
  const view: AnnotationView = {
    mode: 'strip',
    count: 1,
    replaced: [],
    superseded: false,
    shapeIds: [],
    noteIds: [note.id],
    canUndo: true,
    canCleanup: false,
    researchTools: [],
  }
  const common = { turn: sampleTurn(), busy: false, disabled: false, sync: undefined, error: undefined }
  const show = (kind: ActionStatusKind, changes: Partial<AnnotationView> = {}) => (
    <AnnotationCard
      {...common}
      status={{ kind, action: 'chart_ops' }}
      view={{ ...view, ...changes }}
      onCommand={() => {}}
      onStop={() => {}}
    />
  )
  const { rerender } = await render(show('running'))
  // Collects the tone, then the texts of line and buttons in document order. A button too many
  // fails the comparison as much as a missing one.
  const told = () => [
    document.querySelector<HTMLElement>('.action-line')!.dataset['tone'],
    ...Array.from(document.querySelectorAll('.action-line__text, button'), ({ textContent }) => textContent),
  ]
  // The view already allows an undo, yet no button is offered while the action runs.
  expect(told()).toEqual(['progress', 'Marking the chart…'])
  // With no marks left to count, Hide goes but Undo stays; once replaced or undone, both go. The
  // last row returns to the plain applied state, because the click on Hide below needs that
  // button.
  for (const [kind, changes, line] of [
    ['partial', {}, ['issue', 'Partly marked · 1', 'Hide', 'Undo']],
    ['applied', { replaced: ['a'] }, ['done', 'Marks updated · 1', 'Hide', 'Undo']],
    ['applied', { count: 0, noteIds: [] }, ['muted', 'Already on the chart', 'Undo']],
    ['applied', { superseded: true }, ['muted', 'Replaced by newer marks']],
    ['undone', {}, ['muted', 'Marks removed']],
    ['applied', {}, ['done', 'Marked on the chart · 1', 'Hide', 'Undo']],
  ] as const) {
    await rerender(show(kind, changes as Partial<AnnotationView>))
    // Polls, since the line may change a moment after the render.
    await expect.poll(told).toEqual(line)
  }
  await page.getByRole('button', { name: 'Hide' }).click()
  await expect.poll(told).toEqual(['done', 'Marked on the chart · 1 · hidden', 'Show', 'Undo'])
  // With their panel, the marks have left the chart.
  useAppStore.setState({ indicators: [] })
  // With nothing left on the chart to hide or show, that button and the "hidden" suffix disappear,
  // while the undo remains.
  await expect.poll(told).toEqual(['done', 'Marked on the chart · 1', 'Undo'])
})
