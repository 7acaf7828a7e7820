/*
 * Drives the screen editor and the launcher in a real browser page, by the names a user would see.
 * The first test composes a screen from an empty one, then opens and applies each chip unchanged
 * to show that nothing gets lost on the way from condition to form and back. The second follows
 * the launcher from choosing a template to a failed run. `Editor` and `Launcher` are small parents
 * that hold the state the components leave to their owners.
 */
import { useRef, useState } from 'react'
import { expect, onTestFinished, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { page } from 'vitest/browser'
import { ScreenChipEditor } from '#agent/screener/ScreenChipEditor.tsx'
import type { ScreenChip } from '#agent/screener/screenChips.ts'
import { ScreenLauncher } from '#agent/screener/ScreenLauncher.tsx'
import { chartAgentApi } from '#agent/service/chartAgentApi.ts'
import { speak } from '#app/i18n/speak.testing.ts'
import type { ScreenCatalog } from '#packages/core/screen/ScreenAnswer.ts'
import type { ScreenSpec } from '#packages/core/screen/ScreenSpec.ts'
import { openWorkspace } from '#state/workspace/workspace.testing.ts'

/**
 * One field to compare by number, one to pick names for, and one setting with days, so each form
 * of the editor comes up. Two names are too few for the search box to appear.
 */
const CATALOG: ScreenCatalog = {
  market: 'CN',
  fields: [
    { id: 'pe', labelZh: 'P/E', group: 'company', kind: 'number' },
    { id: 'industry', labelZh: 'Industry', group: 'company', kind: 'category' },
  ],
  names: { industry: ['Banks', 'Steel'].map((label) => ({ id: label.toLowerCase(), label })) },
  universe: ['excludeNewDays'],
  templates: [],
}

/**
 * Each spec the editor reports, in order. It lives outside `Editor` so that the test can read it.
 */
const specs: ScreenSpec[] = []

function Editor() {
  const [spec, setSpec] = useState<ScreenSpec>({})
  const [edited, setEdited] = useState<ScreenChip | 'new'>()
  // Records the spec and also hands it back, as the next condition is added to the one before.
  const change = (next: ScreenSpec) => {
    specs.push(next)
    setSpec(next)
  }
  return (
    <ScreenChipEditor
      spec={spec}
      catalog={CATALOG}
      edited={edited}
      onEdit={setEdited}
      disabled={false}
      onChange={change}
    />
  )
}

test('each kind of condition is put together by hand, and stays as it is when it is only looked at', async () => {
  await speak('en')
  await render(<Editor />)
  const press = (name: string) => page.getByRole('button', { name, exact: true }).click()
  const choose = (name: string) => page.getByRole('radio', { name, exact: true }).click()
  const fill = (name: string, text: string) => page.getByRole('textbox', { name, exact: true }).fill(text)
  const operator = page.getByRole('combobox', { name: 'Condition' })
  // The whole way for one condition: open the picker, choose the field, fill in the form, apply.
  const add = async (field: string, describe: () => Promise<void>) => {
    await press('Add')
    await press(field)
    await describe()
    await press('Apply')
  }
  await add('P/E', async () => {
    await operator.selectOptions('between')
    await fill('From', '5')
    await fill('To', '20')
  })
  // The same field a second time, now as a rank; it must stand beside the range and not replace
  // it.
  await add('P/E', async () => {
    await choose('In industry')
    await operator.selectOptions('<')
    await fill('Percentile', '30')
  })
  await add('Industry', async () => {
    await choose('Exclude')
    await page.getByRole('checkbox', { name: 'Steel' }).click()
  })
  await add('Without new listings', () => fill('Listed for at least', '60'))
  // The typed texts have become numbers, and the market has come from the catalogue although the
  // screen began as `{}`.
  const whole: ScreenSpec = {
    market: 'CN',
    universe: { excludeNewDays: 60 },
    where: {
      all: [
        { field: 'pe', op: 'between', value: [5, 20] },
        { field: 'pe', op: '<', pctRank: { within: 'industry', value: 30 } },
        { field: 'industry', op: 'notIn', value: ['steel'] },
      ],
    },
  }
  expect(specs.at(-1)).toEqual(whole)

  const chips = [
    'Listed for at least 60 days',
    'P/E 5–20',
    'P/E: industry percentile < 30',
    'Industry other than Steel',
  ]
  // Empties the array in place, so that only the specs from reopening the chips are counted below.
  specs.length = 0
  for (const chip of chips) {
    await press(`Change "${chip}"`)
    await press('Apply')
  }
  // Applying an untouched form still reports a spec, so four chips give four, each equal to the
  // whole screen.
  expect(specs).toEqual(chips.map(() => whole))
})

/**
 * The `agent-panel` class matters: the launcher looks for it around the anchor to take its width
 * from.
 */
function Launcher({ hasQuestion }: { hasQuestion: boolean }) {
  const anchorRef = useRef<HTMLButtonElement>(null)
  const [draft, setDraft] = useState<ScreenSpec>({})
  const ignore = () => {}
  return (
    <div className="agent-panel">
      <button ref={anchorRef}>Open</button>
      <ScreenLauncher
        {...{ anchorRef, draft, hasQuestion }}
        disabled={false}
        onDraftChange={setDraft}
        onClose={ignore}
        onResult={ignore}
        onSendWithQuestion={ignore}
      />
    </div>
  )
}

test('the launcher tells which template is chosen, and why nothing could be found', async () => {
  await Promise.all([speak('en'), openWorkspace()])
  // Registered before the spies are set, so they are undone even if the test fails halfway.
  onTestFinished(() => void vi.restoreAllMocks())
  const where = { field: 'pe', op: '<', value: 10 } as const
  // The templates differ only in the number, 10 for `Cheap` and 10 + 90 = 100 for `Dear`, so
  // telling them apart takes a comparison of the whole spec.
  const templates = ['Cheap', 'Dear'].map((labelZh, index) => {
    return { id: labelZh, labelZh, spec: { market: 'CN', where: { ...where, value: 10 + 90 * index } } }
  })
  vi.spyOn(chartAgentApi, 'screenCatalog').mockResolvedValue({ ...CATALOG, templates } as ScreenCatalog)
  // A plain error names no condition, so the general message is expected further down.
  vi.spyOn(chartAgentApi, 'runScreen').mockRejectedValue(new Error('offline'))
  const { rerender } = await render(<Launcher hasQuestion={false} />)
  const dialog = page.getByRole('dialog')
  // The dialog's visible text line by line, without blank lines, which checks wording and order
  // together.
  const told = () => (dialog.element() as HTMLElement).innerText.split('\n').filter((line) => line.trim())
  await dialog.getByRole('button', { name: 'Dear' }).click()
  await expect.element(dialog.getByRole('button', { name: 'Dear', pressed: true })).toBeVisible()
  // Just one is pressed: `Cheap` must not count as chosen too.
  expect(dialog.getByRole('button', { pressed: true }).elements()).toHaveLength(1)
  expect(told()).toEqual([
    'Screen stocks',
    'Templates',
    'Cheap',
    'Dear',
    'Conditions',
    '1 of 12 on figures',
    'P/E < 100',
    'Add',
    'Clear',
    'Find stocks',
  ])
  await dialog.getByRole('button', { name: 'Find stocks' }).click()
  await expect.element(dialog.getByText('The search did not finish. Try again later.')).toBeVisible()
  // With a question written, the run button gives way to the one that sends both.
  await rerender(<Launcher hasQuestion />)
  await expect.element(dialog.getByRole('button', { name: 'Send with the question' })).toBeVisible()
})
