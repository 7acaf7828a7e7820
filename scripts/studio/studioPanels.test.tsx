/*
 * Renders the studio's smaller parts in a real browser and checks what a user reads and clicks:
 * the output log, the run buttons, the strips under the editor, the sidebar and the divider. Most
 * tests fill the shared script store first, render one part, act on it and then poll the page,
 * because rendering follows a store change with a delay. What the parts report back is caught in
 * callbacks or read from the store's effect on the page.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { page, userEvent } from 'vitest/browser'
import { speak } from '#app/i18n/speak.testing.ts'
import { useConfirmStore } from '#app/kit/dialog/confirm/confirmDialog.ts'
import { analyzePineCompatibility } from '#pine/engine/analyzePineCompatibility.ts'
import { useScriptStore } from '#scripts/library/store/ScriptStore.ts'
import type { SavedScript } from '#scripts/library/SavedScript.ts'
import { openWorkspace } from '#state/workspace/workspace.testing.ts'
import { RunButtonGroup } from './bar/RunButtonGroup.tsx'
import { ScriptOutputPanel } from './log/ScriptLog.tsx'
import { ScriptSidebar } from './modal/ScriptSidebar.tsx'
import { Divider } from './Divider.tsx'
import { CompatibilityBanner, ScriptStatusBar } from './ScriptFooter.tsx'

/**
 * Reads the state anew at each call, so a test never works on an outdated snapshot.
 */
const store = useScriptStore.getState

// The assertions compare English labels, so the language has to be set before anything renders.
beforeEach(async () => {
  await Promise.all([speak('en'), openWorkspace()])
})

test('the output counts its lines by level and by subject, and each of them can be left out', async () => {
  // Two warnings with different subjects, so that hiding a subject and hiding a level give
  // different results below.
  store().addOutputLog(
    { level: 'info', message: 'Began', category: 'lifecycle' },
    { level: 'warn', message: 'A gap', category: 'data' },
    { level: 'warn', message: 'One lot', category: 'market' },
    { level: 'error', message: 'Broke', category: 'syntax' },
  )
  await render(<ScriptOutputPanel onAsked={() => {}} />)
  // Reads label and count together. A level without lines keeps its chip but shows no number, as
  // Success does, while the engine subject, which has no lines here, gets no chip at all.
  const chips = () =>
    [...document.querySelectorAll('.script-log__filters .ks-filter-chip')].map((chip) => chip.textContent)
  await expect
    .poll(chips)
    .toEqual(['All 4', 'Info 1', 'Warning 2', 'Error 1', 'Success', 'Run 1', 'Syntax 1', 'Data 1', 'Market 1'])
  // Takes only the last child of each line, which is the message, so whatever stands before it
  // doesn't matter.
  const lines = () => [...document.querySelectorAll('[role="log"] p > :last-child')].map((line) => line.textContent)
  // A click on a chip hides its lines. Data takes away "A gap" alone, because the other warning
  // belongs to the market subject.
  await page.getByRole('button', { name: /^Data/ }).click()
  await expect.poll(lines).toEqual(['Began', 'One lot', 'Broke'])
  // Both filters now apply together: "One lot" goes as a warning, and "A gap" stays hidden.
  await page.getByRole('button', { name: /^Warning/ }).click()
  await expect.poll(lines).toEqual(['Began', 'Broke'])
  // All lifts both filters at once, and the lines return in the order in which they were logged.
  await page.getByRole('button', { name: /^All/ }).click()
  await expect.poll(lines).toEqual(['Began', 'A gap', 'One lot', 'Broke'])
})

test('the output says when it shows only its last lines, and when the filters leave none', async () => {
  const entry = { level: 'info', message: 'Line', category: 'engine' } as const
  // One more than the 500 lines that are shown, the smallest number that brings up the note.
  store().addOutputLog(...Array.from({ length: 501 }, () => entry))
  await render(<ScriptOutputPanel onAsked={() => {}} />)
  await expect.element(page.getByText('Only the last 500 lines are shown')).toBeInTheDocument()
  // Every entry has the info level, so hiding that one level leaves nothing to show.
  await page.getByRole('button', { name: /^Info/ }).click()
  await expect.element(page.getByText('The filters hide all lines')).toBeVisible()
})

test('the second click of a double click on Run stops nothing', async () => {
  const calls: string[] = []
  // Marks the script as running during the first click, so that the second click of the pair meets
  // a group that already offers Stop.
  const run = () => {
    calls.push('run')
    useScriptStore.setState({ isRunning: true })
  }
  await render(<RunButtonGroup onRunClick={run} onStop={() => calls.push('stop')} onOpenCapitalSettings={() => {}} />)
  await page.getByRole('button', { name: /^Run/ }).first().dblClick()
  expect(calls).toEqual(['run'])
  // A separate click afterwards must still stop the run, so the protection may only cover the
  // double click.
  await page.getByRole('button', { name: 'Stop' }).click()
  expect(calls).toEqual(['run', 'stop'])
})

test("the strips under a script tell what the engine lacks, the first error and the cursor's place", async () => {
  const code = 'indicator("x")\nplot(ta.nothing(close))\nplot(ta.never(close))\nplot(ta.sma(close, 5))'
  store().setCurrentCode(code)
  await render(
    <>
      <CompatibilityBanner report={analyzePineCompatibility(code)} />
      <ScriptStatusBar cursorPos={{ line: 2, col: 7 }} />
    </>,
  )
  // The details are folded until this click, after which the button reads "Hide".
  await page.getByRole('button').click()
  // Uses innerText rather than textContent, because it breaks lines where the layout does and
  // leaves out hidden text.
  const linesOf = (strip: string) => document.querySelector<HTMLElement>(strip)!.innerText.split('\n')
  await expect
    .poll(() => linesOf('.script-compatibility').slice(-6))
    .toEqual([
      '67% runs as written · 2 to check',
      'Hide',
      'Line 2',
      'Unknown function: ta.nothing',
      'Line 3',
      'Unknown function: ta.never',
    ])
  expect(linesOf('.script-status').slice(-4)).toEqual(['Ready', 'Ln 2, Col 7', '4 lines', 'Pine Script'])
  // The cast lets the test pass only the message and the line. Of two errors the strip gives the
  // count and the text of the first, followed directly by the cursor's place.
  store().setParseErrors([
    { message: 'Broke', line: 2 },
    { message: 'Broke again', line: 3 },
  ] as never)
  await expect.poll(() => document.querySelector('.script-status')!.textContent).toMatch(/^2 errorsLine 2: BrokeLn 2/)
})

test('the sidebar lists the own scripts by name, those in a folder under it, and marks the open one', async () => {
  // The title doubles as the id, and an empty folder id means that the script lies in no folder.
  const saved = (title: string, kind: SavedScript['kind'], folderId = ''): SavedScript => ({
    id: title,
    title,
    kind,
    folderId,
    code: 'plot(close)',
    language: 'pine',
    createdAt: 1,
    updatedAt: 1,
  })
  store().addFolder({ id: 'tried', name: 'Tried' })
  // Added out of alphabetical order, so that the expected order can only come from sorting.
  for (const script of [saved('Beta', 'strategy'), saved('Gamma', 'indicator', 'tried'), saved('Alpha', 'indicator')])
    store().addScript(script)
  // Of the two installed scripts only the strategy is expected in the list; the installed
  // indicator must not appear.
  const other = { code: 'plot(open)', language: 'pine', description: '', tags: [] as string[] } as const
  store().installScript('community_a', { ...other, title: 'Installed strategy', kind: 'strategy' })
  store().installScript('community_b', { ...other, title: 'Installed indicator', kind: 'indicator', code: 'plot(low)' })
  await render(<ScriptSidebar />)
  // Joins the kind's letter and the name of each row. A folder row has no kind, so it yields its
  // name alone.
  const rows = () =>
    [...document.querySelectorAll('.script-sidebar__row')].map((row) =>
      [...row.querySelectorAll('.script-sidebar__kind, .script-sidebar__name')]
        .map(({ textContent }) => textContent)
        .join(' '),
    )
  await expect.poll(rows).toEqual(['I Alpha', 'S Beta', 'S Installed strategy', 'Tried', 'I Gamma'])
  const open = page.getByRole('button', { name: 'Open Beta' })
  await open.click()
  await expect.element(open).toHaveAttribute('aria-current', 'true')
  await page.getByRole('button', { name: 'Actions for Installed strategy' }).click()
  await page.getByRole('menuitem', { name: 'Uninstall' }).click()
  // Uninstalling asks first, so all five rows, the folder's among them, are still there.
  expect(rows()).toHaveLength(5)
  // The dialog itself isn't rendered here, so the test answers the waiting question through its
  // store.
  useConfirmStore.getState().questions[0]!.resolve(true)
  await expect.poll(rows).toEqual(['I Alpha', 'S Beta', 'Tried', 'I Gamma'])
})

test.each([
  { orientation: 'horizontal', keys: ['{ArrowUp}', '{ArrowDown}'] },
  { orientation: 'vertical', keys: ['{ArrowRight}', '{ArrowLeft}'] },
] as const)('the $orientation divider widens its side and narrows it again, up to its limits', async (test) => {
  const onChange = vi.fn<(ratio: number) => void>()
  // The upper limit lies less than one key step above the start, so the first key has to be cut
  // off at it.
  const limits = { min: 0.4, max: 0.51 }
  const { orientation } = test
  await render(<Divider label="Size" whole="body" ratio={0.5} {...{ orientation, limits, onChange }} />)
  ;(page.getByRole('separator').element() as HTMLElement).focus()
  for (const key of test.keys) await userEvent.keyboard(key)
  // The ratio stays at 0.5 because the mock feeds nothing back, so both keys count from there: 0.5
  // + 0.02 is cut to 0.51, and 0.5 - 0.02 gives 0.48.
  expect(onChange.mock.calls.flat()).toEqual([0.51, 0.48])
})
