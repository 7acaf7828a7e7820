/*
 * Drives the canvas screens in a browser against a canvas service that takes the place of fetch
 * inside the page. A test opens the service before it renders, so that the first requests already
 * reach it, then acts through roles and visible names. Afterwards it compares the screen with the
 * service's own records: the stored canvases, the runs and the log of calls. Writes there take
 * effect after a short delay, so their results are mostly polled for rather than read at once.
 */
import { beforeEach, expect, test } from 'vitest'
import { render, renderHook } from 'vitest-browser-react'
import { page, userEvent } from 'vitest/browser'
import { figuresIn } from '#agent/answers/blocks/blocks.testing.ts'
import { speak } from '#app/i18n/speak.testing.ts'
import { ConfirmDialog } from '#app/kit/dialog/confirm/ConfirmDialogHost.tsx'
import { keepToasts } from '#app/kit/toast/keepToasts.testing.ts'
import { ToastHost } from '#app/kit/toast/ToastHost.tsx'
import '#app/kit/theme/theme.testing.ts'
import { newBlock, withPicked } from '#packages/core/canvas/CanvasBlock.ts'
import type { ReviewRunAnswer } from '#packages/core/canvas/ReviewCanvas.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { adoptCredentials } from '#services/auth/credentials.ts'
import { LIBRARY, openCanvasService, runOf, sampleDraft } from './canvases.testing.ts'
import { CanvasNumberInput } from './editor/conditions/CanvasNumberInput.tsx'
import { splitKeywords } from './editor/conditions/KeywordInput.tsx'
import { AiCanvasHome } from './home/AiCanvasHome.tsx'
import { AiCanvasResultPage } from './results/AiCanvasResultPage.tsx'
import { useReviewMode } from './reviewMode.ts'

beforeEach(async () => {
  // The tests find nearly everything by its English name, so the language has to be set before
  // anything is rendered.
  await speak('en')
  // It remembers the open canvas.
  sessionStorage.clear()
  adoptCredentials('u', 'token')
  // The cast lets a user with nothing but an id pass for the store's full state.
  useAuthStore.setState({ isLoggedIn: true, user: { id: 'u' } } as never)
})

/**
 * Leaves one canvas in the service, "Evening leads" with the id c1, so the next one made is c2.
 * The hosts of toasts and of the confirmation are rendered beside the home because the tests press
 * buttons in both.
 */
async function openHome() {
  keepToasts()
  const service = openCanvasService([sampleDraft()])
  await render(
    <>
      <AiCanvasHome />
      <ToastHost />
      <ConfirmDialog />
    </>,
  )
  return service
}

// Both rounds delete the same canvas. Undo has to come first, as no card is left to delete after
// Close.
test('a deletion can be taken back, and the service hears of it only afterwards', async () => {
  const { stored, calls } = await openHome()
  const card = page.getByRole('button', { name: 'Evening leads' })
  const toast = page.getByRole('status').filter({ hasText: 'Deleted' })
  for (const [answer, left] of [
    ['Undo', 1],
    ['Close', 0],
  ] as const) {
    await card.hover()
    await page.getByRole('button', { name: 'Delete canvas' }).click()
    // This is the button of the confirmation. Without "exact" the name would also match "Delete
    // canvas", because names are matched by part.
    await page.getByRole('button', { name: 'Delete', exact: true }).click()
    await expect.element(page.getByRole('button', { name: '+ New canvas' })).toBeVisible()
    // The list already looks empty, but the service still has the canvas: nothing may be sent
    // while the toast can still undo it.
    expect(stored.size).toBe(1)
    await toast.getByRole('button', { name: answer }).click()
    await expect.element(toast).not.toBeInTheDocument()
    await expect.poll(() => stored.size).toBe(left)
    if (left) await expect.element(card).toBeVisible()
  }
  // Two deletions were confirmed and one request was sent, so the round that was undone never
  // reached the service.
  expect(calls.filter((call) => call.startsWith('DELETE'))).toHaveLength(1)
})

// The service makes the canvas and only then drops the answer, so the page shows a failure
// although the canvas exists. The second click must repeat the request id of the first for the
// service to recognise it.
test.each([
  { name: '+ New', warning: 'Could not create the canvas', done: 'What do you want to know?' },
  { name: '+ My holdings', warning: 'Could not add', done: 'Added "My holdings"' },
])('after a lost answer, trying “$name” again makes no second canvas', async ({ name, warning, done }) => {
  const { stored, loseAnswer } = await openHome()
  // "+ New" is also a part of "+ New canvas", so the name alone may match more than one button.
  const button = page.getByRole('button', { name }).first()
  // Concerns the next write only, so the second click gets its answer.
  loseAnswer()
  await button.click()
  await expect.element(page.getByText(warning)).toBeVisible()
  await button.click()
  await expect.element(page.getByText(done)).toBeVisible()
  // The sample and one new canvas. A fresh request id on the second click would have made it
  // three.
  expect(stored.size).toBe(2)
})

// The first DELETE removes c1 and loses its answer. The repeated one is answered with 404, which
// the page has to read as "already gone" and not as a failure.
test('a deletion of which only the answer was lost is no failure', async () => {
  const { stored, calls, loseAnswer } = await openHome()
  await page.getByRole('button', { name: 'Evening leads' }).hover()
  await page.getByRole('button', { name: 'Delete canvas' }).click()
  await page.getByRole('button', { name: 'Delete', exact: true }).click()
  // Has to be set before Close is pressed, since closing the toast is what sends the request.
  loseAnswer()
  await page.getByRole('status').filter({ hasText: 'Deleted' }).getByRole('button', { name: 'Close' }).click()
  // One call whose answer was lost and one repetition. The log has both because a call is noted
  // before it is answered.
  await expect.poll(() => calls.filter((call) => call === 'DELETE /c1')).toHaveLength(2)
  // The path of the list is empty after the root, hence the space at the end. The page has read
  // the list again by then, so the checks below see the final state.
  await expect.poll(() => calls.at(-1)).toBe('GET ')
  await expect.element(page.getByText('Could not delete')).not.toBeInTheDocument()
  expect(stored.size).toBe(0)
})

test('whoever leaves the editor at once finds the change in the list, and can still take it back', async () => {
  const { stored } = await openHome()
  const card = (name: string) => page.getByRole('button', { name, exact: true })
  const list = page.getByRole('tab', { name: 'Canvases' })
  await card('Evening leads').click()
  await page.getByRole('textbox', { name: 'Canvas name' }).fill('Late leads')
  await page.getByRole('button', { name: 'Remove Common ground' }).click()
  // Leaves right after the edits without waiting for a save, which is the case under test: the
  // list must show the new name nonetheless.
  await list.click()
  await expect.element(card('Late leads')).toBeVisible()

  await card('Late leads').click()
  await expect.element(page.getByRole('button', { name: 'Add block' })).toBeVisible()
  // Looked up inside the status so that it is the toast's own Undo. It has to outlast leaving the
  // editor and opening the canvas again.
  await page.getByRole('status').getByRole('button', { name: 'Undo' }).click()
  await expect.element(page.getByRole('button', { name: 'Remove Common ground' })).toBeVisible()
  await list.click()
  // The sample has four blocks and the removal left three, so four means that the undone state was
  // stored too.
  await expect.poll(() => stored.get('c1')!.blocks).toHaveLength(4)
})

test('a block is added by keyboard alone', async () => {
  await openHome()
  await page.getByRole('button', { name: '+ New', exact: true }).click()
  const append = page.getByRole('button', { name: 'Add block' })
  await expect.element(append).toBeVisible()
  // The focus is set directly, and from here until the new block is in place the test uses nothing
  // but Enter.
  append.element().focus()
  await userEvent.keyboard('{Enter}')
  const picker = page.getByRole('group', { name: 'Add a block at the end' })
  // Opening the picker must move the focus to its first entry, or the next Enter would not add a
  // block.
  await expect.element(picker.getByRole('menuitem').first()).toHaveFocus()
  await userEvent.keyboard('{Enter}')
  // The focus goes on into the new block, so that typing can start at once.
  await expect.element(page.getByRole('textbox', { name: 'Which stocks?' })).toHaveFocus()
  await page.getByRole('button', { name: 'All conditions' }).click()
  await page.getByRole('button', { name: 'Add condition' }).last().click()
  await expect.element(page.getByRole('dialog').getByRole('textbox')).toHaveFocus()
})

// A new canvas consists of a group and a prompt without text, and that empty prompt is what stops
// the run.
test('a run that lacks a question shows where, and begins once it is asked', async () => {
  const { stored } = await openHome()
  await page.getByRole('button', { name: '+ New', exact: true }).click()
  // Each canvas of the list has a button of that name, too.
  await expect.element(page.getByRole('button', { name: 'Add block' })).toBeVisible()
  await page.getByRole('button', { name: 'Run', exact: true }).click()
  await expect.element(page.getByRole('alert')).toHaveTextContent('write what you want to know')
  // Typed without a click into any field: it arrives only if the refused run has put the focus
  // into the question.
  await userEvent.keyboard('How did they do?')
  await page.getByRole('button', { name: 'Run', exact: true }).click()
  await expect.element(page.getByRole('heading', { name: 'New canvas' })).toBeVisible()
  // The sample is c1, so the new canvas is c2. This is read without polling: the question must
  // have been stored by the time the result shows.
  expect(stored.get('c2')!.blocks.at(-1)!.prompt).toBe('How did they do?')
})

// Puts a list of one chosen stock in the place of the sample's source, with a problem attached to
// it, and covers both the undo and the refused run with that one canvas.
test('chosen stocks that were replaced can be brought back, and a canvas with a problem is not run', async () => {
  const { stored, calls } = await openHome()
  const canvas = stored.get('c1')!
  const pick = newBlock([], 'pick', withPicked([{ instrumentId: 'a', code: '600519', name: 'A' }]))
  // Keeps the uid of the block that it replaces, and the problem below names the same uid, so the
  // complaint belongs to this block.
  const chosen = { ...pick, uid: canvas.blocks[0]!.uid }
  const problems = [{ uid: chosen.uid, code: 'sourceMissing' as const, text: 'Something is missing here' }]
  stored.set('c1', { ...canvas, blocks: [chosen, ...canvas.blocks.slice(1)], problems })
  await page.getByRole('button', { name: 'Evening leads' }).click()
  const panel = page.getByRole('region', { name: 'Block settings' })
  // Another source takes the place of the chosen stocks. Undo has to bring back the list itself,
  // which the count of 1 shows.
  await panel.getByText('Whole market').click()
  await page.getByRole('button', { name: 'Undo' }).click()
  await expect.element(panel.getByText('Chosen stocks: 1')).toBeVisible()
  await page.getByRole('button', { name: 'Run', exact: true }).click()
  await expect.element(page.getByRole('alert')).toHaveTextContent('Something is missing here')
  // A run is logged as "POST /c1:run". The empty list shows that the page held the run back itself
  // instead of having it refused by the service.
  expect(calls.filter((call) => call.endsWith(':run'))).toEqual([])
})

// The sample sorts by turnover, highest first, and keeps 10. Order and number are changed before
// the field, so the end of the test shows whether a new field resets them.
test('a ranking keeps its other order and how many stay, and a question what it does', async () => {
  const { stored } = await openHome()
  await page.getByRole('button', { name: 'Evening leads' }).click()
  // The names of the blocks' buttons begin with their position: 03 is the sort and 04 the
  // question.
  await page.getByRole('button', { name: /^03/ }).click()
  await page.getByRole('radio', { name: 'Lowest first' }).click()
  await page.getByRole('button', { name: 'First 20' }).click()
  await page.getByRole('button', { name: 'Volume', exact: true }).click()
  const moves = () =>
    Array.from(document.querySelectorAll<HTMLButtonElement>('[data-move]:enabled'), (button) => button.ariaLabel)
  // The sort has neighbours on both sides and can move either way. The question stands last, so
  // further down only its move to the left is enabled.
  expect(moves()).toEqual(['Move Rank to the left', 'Move Rank to the right'])
  await page.getByRole('button', { name: /^04/ }).click()
  await expect.poll(moves).toEqual(['Move Common ground to the left'])
  await page.getByRole('button', { name: /^Filter/ }).click()
  // Saving takes a moment, hence the poll. The match is partial, so other params, such as the
  // question's name, do not matter here.
  await expect
    .poll(() =>
      stored
        .get('c1')!
        .blocks.slice(2)
        .map(({ params }) => params),
    )
    .toMatchObject([{ by: { token: 'volume', order: 'asc' }, keep: 20 }, { mode: 'filter' }])
})

// The rows act on one and the same block and build on each other: the checkbox, for example, is
// clicked right after "My holdings" has been chosen.
test('the line tells which source of stocks was chosen, and the last one is kept', async () => {
  const { stored } = await openHome()
  await page.getByRole('button', { name: 'Evening leads' }).click()
  const panel = page.getByRole('region', { name: 'Block settings' })
  const choose = (name: string) => panel.getByRole('button', { name, exact: true }).click()
  const enter = (name: string, text: string) => panel.getByRole('combobox', { name }).fill(text)
  for (const [act, line] of [
    [() => choose('Watchlist'), 'Watchlist'],
    [() => choose('One sector').then(() => enter('Sector', 'Spirits')), 'Members of Spirits'],
    [() => choose('My holdings'), 'Holdings and watchlist'],
    [() => panel.getByRole('checkbox', { name: 'With the watchlist' }).click(), 'My holdings'],
    [() => choose('A range of stocks'), 'Watchlist'],
    [() => panel.getByRole('combobox').selectOptions('Favourites'), 'Watchlist group Favourites'],
  ] as const) {
    await act()
    // querySelector returns the first match in the document, here the line of the first block,
    // which is the source.
    await expect.poll(() => document.querySelector('.canvas-block__text')?.textContent).toBe(line)
  }
  // Of all the choices only the last has to reach the service, with the option's value "fav" and
  // not its label.
  await expect.poll(() => stored.get('c1')!.blocks[0]).toMatchObject({ kind: 'group', params: { g: 'fav' } })
})

test('the line says how many stocks enter each block, as the filter counts them and as the last run did', async () => {
  await openHome()
  await page.getByRole('button', { name: 'Evening leads' }).click()
  const counts = () => Array.from(document.querySelectorAll('.canvas-connector__count'), (count) => count.textContent)
  await page.getByRole('button', { name: '02 Filter' }).click()
  // The filter has two conditions, each of which lets a third through: 5204 / 9 is 578.2, shown as
  // 578. The sort has no count yet, as the sample stops at the filter.
  await expect.poll(counts).toEqual(['5,204', '578'])
  await page.getByRole('button', { name: 'Run', exact: true }).click()
  await page.getByRole('button', { name: 'Edit', exact: true }).click()
  // Four blocks have three connectors. The last one gets its 10 from the run, as the sort keeps 10
  // stocks.
  await expect.poll(counts).toEqual(['5,204', '578', '10'])
  // It may have been yesterday's.
  expect(document.querySelectorAll('.canvas-connector__count[data-stale]').item(0)).not.toBeNull()
})

// The service numbers the drafts in order, c1 to c4. The first gets no run, so it stands for a
// canvas that was never run.
test('each card tells what has become of its last run', async () => {
  const { stored, runs } = openCanvasService(
    ['Never', 'Failed', 'Running', 'Done'].map((name) => ({ ...sampleDraft(), name })),
  )
  for (const [id, status] of [
    ['c2', 'failed'],
    ['c3', 'running'],
    ['c4', 'done'],
  ] as const) {
    const canvas = stored.get(id)!
    // runOf derives the id from the version, which is 1 for all four canvases. Without ids of
    // their own the three runs would overwrite each other in the map.
    const run = { ...runOf(canvas), id: `run of ${id}`, status, headline: `Headline of ${id}` }
    if (status === 'running')
      run.steps = run.steps.map((step, index) => (index < 2 ? step : { ...step, status: 'pending' }))
    runs.set(run.id, run)
    // Two of four steps are done, which the running card words as block 3 of 4, the one being
    // worked on.
    stored.set(id, { ...canvas, lastRun: { ...run, stepsTotal: 4, stepsDone: 2 } })
  }
  const { container } = await render(<AiCanvasHome />)
  const cards = () => Array.from(container.querySelectorAll('.canvas-card'), (card) => card.textContent)
  // textContent joins name, state and button without spaces. The running card shows progress in
  // place of its headline and offers no new run.
  await expect
    .poll(cards)
    .toEqual([
      'NeverNot run yetRun',
      'FailedRun failed · Headline of c2Dec 15 close · 19:42Run',
      'RunningRunning · block 3 of 4See progress',
      'DoneHeadline of c4Dec 15 close · 19:42Run',
    ])
})

test('a result tells what each block has let through, what was picked and why, and which run it is', async () => {
  const { stored, runs } = openCanvasService([sampleDraft()])
  const latest = runOf(stored.get('c1')!)
  // Tin has no reason, which the page counts and words as not judged. It still belongs to the
  // three that were kept.
  const picks = [
    { name: 'Iron', symbol: '600001.SH', reason: 'It is cheap' },
    { name: 'Tin', symbol: '600002.SH', reason: null },
    { name: 'Zinc', symbol: '600003.SH', reason: 'It rises' },
  ]
  // The cast holds because runOf gives one answer for each prompt and the sample has one prompt.
  const [answer] = latest.answers as [ReviewRunAnswer]
  const headline = { text: 'Banks lead', facts: [] }
  // The first answer acts as a filter, with 3 kept and 7 removed making the 10 in its text. The
  // second comes from the platform and has a headline but no notes, so the note about the ledger
  // appears once.
  const answers: ReviewRunAnswer[] = [
    { ...answer, mode: 'filter', picks, kept: 3, removed: 7 },
    { ...answer, uid: 'slide', title: 'Outlook', by: 'platform', layout: 'split', headline, notes: [] },
  ]
  const older = { ...latest, id: 'older', date: '2026-12-14', headline: 'Few rose', answers }
  runs.set('older', { ...older, failure: { message: 'The model was busy' } })
  // Has to be added after the older run: the service lists runs in reverse order of insertion, so
  // the last one added counts as the latest.
  runs.set(latest.id, latest)
  const opened: string[] = []
  const { container } = await render(
    <AiCanvasResultPage
      canvasId="c1"
      runId="older"
      library={LIBRARY}
      onBack={() => opened.push('list')}
      onEdit={() => opened.push('editor')}
      onRun={() => opened.push('run')}
      onOpenRun={(id) => opened.push(id)}
    />,
  )
  const latestButton = page.getByRole('button', { name: 'See the latest' })
  await expect.element(latestButton).toBeVisible()
  // querySelectorAll returns elements in document order, so the comparison below checks the
  // sequence as well as the words.
  const told = Array.from(
    container.querySelectorAll('h2, h3, p, li, header > .canvas-muted, div.canvas-answer__meta'),
    (own) => own.textContent,
  )
  expect(told).toEqual([
    'This is the result of Dec 14See the latest',
    'Evening leads',
    'Dec 14 close · finished 19:42',
    'Whole market 5,204',
    'Filter 578',
    'Rank 10',
    'Common ground Written',
    'Common groundYour promptStock filter',
    'Written by AI from your prompt · Not investment advice',
    'Not judged and passed on unchanged: 1',
    'Picked 3 of 10 stocks and handed them to the next block:',
    'Iron 600001.SH · It is cheap',
    'Tin 600002.SH · Not judged, passed on unchanged',
    'Zinc 600003.SH · It rises',
    '4 of 10 make semiconductors, and most of the gain came in the last 5 days',
    'What they share is volume: 2.3 times its 5-day average.',
    'The ledger has no holdings yet',
    'OutlookOfficial',
    'Banks lead',
    '4 of 10 make semiconductors, and most of the gain came in the last 5 days',
    'What they share is volume: 2.3 times its 5-day average.',
    'Stocks 10Show 10 stocks',
  ])
  const runsListed = page.getByRole('combobox', { name: 'Earlier runs' })
  // The latest run comes first. Its headline of 27 characters is cut to 24 and an ellipsis, while
  // "Few rose" is short enough to stay whole.
  expect(Array.from(runsListed.element().querySelectorAll('option'), (own) => own.textContent)).toEqual([
    'Dec 15 close · 19:42 · Latest · 4 of 10 make semiconduct…',
    'Dec 14 close · 19:42 · Few rose',
  ])
  await page.getByRole('button', { name: 'Show 10' }).click()
  const listed = () => figuresIn(container.querySelector('.canvas-list')!)
  // The fifth row, index 4, is the held one: 86.24 - 0.4 = 85.84, 10 - 4 = 6.00 and 9.84 - 4 =
  // 5.84.
  await expect.poll(listed).toContain('Yize SemiconductorHeld600504.SH 85.84 +6.00% 5.84%')
  await latestButton.click()
  await page.getByRole('button', { name: 'Edit', exact: true }).click()
  await runsListed.selectOptions(latest.id)
  // The callbacks only record, so runId stays "older" throughout. That is why choosing the latest
  // run in the list is still a change and reports its id a second time.
  expect(opened).toEqual([latest.id, 'editor', latest.id])
})

// Only the code that says the feature is disabled leads back to the classic review. An ordinary
// error of the service must not hide the canvases.
test.each([
  { failure: 503, code: 'REVIEW_WORKFLOW_DISABLED', mode: 'classic' },
  { failure: 500, code: 'INTERNAL', mode: 'ai' },
])('canvases are offered unless the service says that it has none ($failure)', async ({ failure, code, mode }) => {
  openCanvasService().failWith(failure, code)
  const { result } = await renderHook(() => useReviewMode('CN'))
  await expect.poll(() => result.current).toEqual({ mode, aiAvailable: mode === 'ai' })
})

test('a number takes effect while it is typed, and is held within its bounds afterwards', async () => {
  // Serves as the field's state: its value is the last commit, or 5 before there is one. A push
  // renders nothing, which is why the test calls rerender itself.
  const commits: number[] = []
  function Field() {
    return (
      <CanvasNumberInput
        label="Bars"
        value={commits.at(-1) ?? 5}
        min={1}
        max={250}
        step={1}
        onCommit={(n) => void commits.push(n)}
      />
    )
  }
  const { rerender } = await render(<Field />)
  const input = page.getByRole('textbox', { name: 'Bars' })
  // A lone minus may be the start of a number but is none yet, so nothing may be committed.
  await input.fill('-')
  expect(commits).toEqual([])
  await input.fill('300')
  await userEvent.tab()
  await rerender(<Field />)
  // 300 exceeds the maximum of 250. The out-of-range number itself must never be committed, and
  // the bounded one just once.
  expect(commits).toEqual([250])
  await expect.element(input).toHaveValue('250')
  // Western and Chinese commas and spaces all separate. Several in a row, as in ", " or a double
  // space, leave no empty keyword.
  expect(splitKeywords('a, b，c、d  e')).toEqual(['a', 'b', 'c', 'd', 'e'])
})
