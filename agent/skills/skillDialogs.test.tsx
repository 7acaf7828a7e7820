/*
 * Runs the skill dialogs in a browser, presses what a user would press, and checks the rows on
 * screen, the stored skills and the calls to the community service. Each test starts in English
 * with an opened workspace, and its spies are restored when it finishes. The tests about shared
 * skills sign in first and stub the service methods whose answers they rely on. Results that
 * arrive asynchronously are polled or awaited through the page, while the direct assertions follow
 * a visible change that shows the step is done.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { page } from 'vitest/browser'
import { speak } from '#app/i18n/speak.testing.ts'
import { ConfirmDialog } from '#app/kit/dialog/confirm/ConfirmDialogHost.tsx'
import type { CommunitySkill } from '#packages/core/wire/communitySkills.ts'
import { adoptCredentials } from '#services/auth/credentials.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { openWorkspace } from '#state/workspace/workspace.testing.ts'
import { communitySkills } from './community/communitySkills.ts'
import { useSkillHub } from './community/SkillHub.ts'
import { openSkillEditor } from './editor/skillEditor.ts'
import { SkillDialogs } from './SkillDialogs.tsx'
import { useSkillsStore } from './SkillsStore.ts'

/**
 * The name must match in full, since "Report" would otherwise match "Reported" too.
 */
const press = (name: string) => page.getByRole('button', { name, exact: true }).click()

beforeEach(async () => {
  await Promise.all([speak('en'), openWorkspace()])
  onTestFinished(() => void vi.restoreAllMocks())
})

// Moving step 3 up gives First, Third, Second; moving step 1 down gives Third, First, Second;
// removing step 3 leaves Third, First. The instrument slot goes into step 1, the added step 3
// becomes "Last", and since that is not empty, the RSI sentence is appended as step 4.
test('the steps of a skill are moved, removed and added to, and saved in their order', async () => {
  await render(<SkillDialogs canUse onUse={() => {}} />)
  openSkillEditor({ id: 'a', name: 'Morning', text: '1. First\n2. Second\n3. Third' })
  const step = (index: number) => page.getByRole('textbox', { name: `Step ${index}` })
  await press('Move step 3 up')
  await press('Move step 1 down')
  await press('Remove step 3')
  await step(1).click()
  await press('Insert the instrument')
  await press('Add a step')
  await step(3).fill('Last')
  await press('RSI reading')
  await press('Save')
  await expect
    .poll(() => useSkillsStore.getState().skills.map(({ text }) => text.split('\n')))
    .toEqual([['1. Third[instrument]', '2. First', '3. Last', '4. What is the RSI of [instrument] ?']])
})

/**
 * Sets the credentials as well as the auth store. The user has nothing but an id, and the cast
 * gets this partial object past the type check.
 */
function signIn(): void {
  adoptCredentials('ada', 'token')
  useAuthStore.setState({ isLoggedIn: true, user: { id: 'ada' } as never })
}

/**
 * The id equals the name, so an expected service call can be read without a lookup. The four
 * counts differ from one another, so a mixed-up number would show in the row's text.
 */
const shared = (name: string): CommunitySkill => ({
  id: name,
  name,
  summary: '',
  text: `1. ${name}\n2. Volume`,
  status: 'active',
  official: false,
  author: { name: 'Ann' },
  saves: 3,
  uses: 4,
  likes: 5,
  dislikes: 6,
  viewer: { vote: 'none', isAuthor: false, reported: false, saved: false, canVote: true },
})

test('shared skills are listed by rank and by a word, tell what others made of them, and can be kept and reported', async () => {
  signIn()
  // The names carry the requested page, so "Highs 2" can only appear once page 2 has been asked
  // for.
  const list = vi.spyOn(communitySkills, 'list').mockImplementation(async ({ page: shown }) => {
    const pagination = { page: shown, pageSize: 20, total: 22, totalPages: 2 }
    return { data: [shared(`Gaps ${shown}`), shared(`Highs ${shown}`)], pagination }
  })
  const report = vi.spyOn(communitySkills, 'report').mockResolvedValue(undefined)
  vi.spyOn(communitySkills, 'save').mockResolvedValue({ saves: 9 })
  await render(<SkillDialogs canUse onUse={() => {}} />)
  useSkillHub.getState().openDialog()
  await press('Next')
  const row = page.getByRole('listitem').filter({ hasText: 'Highs 2' })
  // The text opens with the rank: 20 skills on the first page plus second place on this one makes
  // 22. Then follow the name "Highs 2", "2 steps" and the steps themselves, with nothing between
  // the elements.
  await expect
    .element(row)
    .toHaveTextContent(/^22Highs 22 stepsHighs 2 · VolumeAnn · 3 saved · 4 used · 5 likes · 6 dis/)
  await row.getByRole('button', { name: 'Save', exact: true }).click()
  // The 9 is the count that the stubbed service answers with; counting up locally from 3 would
  // give 4.
  await expect.element(row.getByText('9 saved')).toBeVisible()
  expect(useSkillsStore.getState().skills).toMatchObject([{ name: 'Highs 2', text: '1. Highs 2\n2. Volume' }])

  await row.getByRole('button', { name: /Highs/ }).click()
  await row.getByRole('button', { name: 'Report' }).click()
  await press('Spam')
  await press('Send report')
  await expect.element(row.getByRole('button', { name: 'Reported' })).toBeDisabled()
  // The last argument is undefined because no note was written with the report.
  expect(report).toHaveBeenCalledExactlyOnceWith('Highs 2', 'spam', undefined)

  await page.getByRole('tab', { name: 'Newest' }).click()
  await page.getByRole('textbox', { name: 'Search skills' }).fill('gap')
  // Page 2 was on show before, so `page: 1` checks that a new tab and search start from the
  // beginning.
  await expect.poll(() => list.mock.lastCall![0]).toMatchObject({ tab: 'newest', search: 'gap', page: 1 })
})

// Each case changes the skill or its viewer and lists in `told` what the opened row offers, in
// document order. What is absent counts as well: the reader's own skill has no "Like", "Dislike"
// or "Report".
test.each<{
  name: string
  changes: Partial<CommunitySkill>
  viewer: Partial<CommunitySkill['viewer']>
  told: string[]
}>([
  {
    name: 'that its reader has not used',
    changes: { official: true, summary: 'For the open' },
    viewer: { canVote: false },
    told: [
      'GapsOfficial2 stepsFor the openAnn · 3 saved · 4 used · 5 likes · 6 dislikes',
      'Like',
      'Dislike',
      'Save',
      'Use',
      'You can vote once you have used it.',
      'Report',
    ],
  },
  {
    name: 'of its reader',
    changes: { text: 'Any gaps?' },
    viewer: { isAuthor: true },
    told: [
      'GapsOne questionAny gaps?Ann · 3 saved · 4 used · 5 likes · 6 dislikes',
      'Save',
      'Use',
      'You cannot vote on your own skill.',
    ],
  },
  {
    name: 'that was voted down',
    changes: { status: 'downvoted', delistedReason: 'unclear' },
    viewer: { reported: true },
    told: ['Gaps2 stepsVoted downGaps · VolumeAnn · 6 dislikes · Mostly: Unclear', 'Reported'],
  },
])('an opened skill $name says what can be done with it', async ({ changes, viewer, told }) => {
  signIn()
  const skill = shared('Gaps')
  const pagination = { page: 1, pageSize: 20, total: 1, totalPages: 1 }
  const data = [{ ...skill, ...changes, viewer: { ...skill.viewer, ...viewer } }]
  vi.spyOn(communitySkills, 'list').mockResolvedValue({ data, pagination })
  await render(<SkillDialogs canUse onUse={() => {}} />)
  useSkillHub.setState({ isOpen: true, tab: 'newest' })
  await page.getByRole('button', { name: /^Gaps/ }).click()
  // Takes the buttons in the row and the spans directly inside its opened part, which hold the
  // sentences about voting.
  const parts = () => document.querySelectorAll('.skill-row :is(button, .skill-row__more > span)')
  // An aria label goes before the text content, so a button that has one is listed by its label.
  // The comparison is exact, so an additional button fails the test.
  await expect.poll(() => Array.from(parts(), (part) => part.ariaLabel ?? part.textContent)).toEqual(told)
})

test('a vote that the service refuses leaves the skill as it was', async () => {
  signIn()
  const pagination = { page: 1, pageSize: 20, total: 1, totalPages: 1 }
  vi.spyOn(communitySkills, 'list').mockResolvedValue({ data: [shared('Gaps')], pagination })
  // Receives the `reject` of the pending vote, so the test itself decides when the service refuses
  // and can look at the row before that.
  let refuse: (reason: Error) => void = () => {}
  vi.spyOn(communitySkills, 'vote').mockReturnValue(new Promise((_resolve, reject) => (refuse = reject)))
  await render(<SkillDialogs canUse onUse={() => {}} />)
  useSkillHub.setState({ isOpen: true, tab: 'newest' })
  const like = page.getByRole('button', { name: 'Like', exact: true })
  await like.click()
  // The count goes from 5 to 6 while the vote is still unanswered.
  await expect.element(page.getByText('6 likes · 6 dislikes')).toBeVisible()
  refuse(new Error('No'))
  await expect.element(page.getByText('5 likes · 6 dislikes')).toBeVisible()
  // The pressed state has to go back as well as the count.
  await expect.element(like).toHaveAttribute('aria-pressed', 'false')
})

test('a skill that the user has shared is changed there and among their own, and taken back', async () => {
  signIn()
  const { text } = shared('Highs')
  // The user's own skill has the id "own" and points to the shared "Highs", so a change has two
  // copies to reach.
  useSkillsStore.getState().save({ id: 'own', name: 'Highs', text, sharedId: 'Highs' })
  const refused = { status: 'downvoted', delistedReason: 'unclear', statusNote: 'Which gaps?' } as const
  vi.spyOn(communitySkills, 'mine').mockResolvedValue([{ ...shared('Gaps'), ...refused }, shared('Highs')])
  // Answers with the sent fields laid over the shared skill, as a service that accepts the change
  // would.
  const update = vi.spyOn(communitySkills, 'update').mockImplementation(async (id, fields) => {
    return { ...shared(id), ...fields, summary: fields.summary! }
  })
  const withdraw = vi.spyOn(communitySkills, 'withdraw').mockResolvedValue(undefined)
  // Taking a skill back asks for confirmation, and that question is shown by `ConfirmDialog`, so
  // it is rendered alongside.
  await render(
    <>
      <SkillDialogs canUse onUse={() => {}} />
      <ConfirmDialog />
    </>,
  )
  useSkillHub.setState({ isOpen: true, tab: 'mine' })
  // Both rows contain "Volume", and the second is "Highs". It is located by position because its
  // name changes to "Peaks" during the test.
  const row = page.getByRole('listitem').filter({ hasText: 'Volume' }).nth(1)
  await expect
    .element(page.getByRole('listitem').filter({ hasText: 'Gaps' }))
    .toHaveTextContent(/^GapsVoted downGaps · Volume6 dislikes · Mostly: UnclearNote: Which gaps\?List againTake back$/)
  await row.getByRole('button', { name: 'Edit' }).click()
  const editor = page.getByRole('dialog', { name: 'Edit the shared skill' })
  await editor.getByRole('textbox', { name: 'Name' }).fill('Peaks')
  await editor.getByRole('textbox', { name: 'What is it for?' }).fill('Volume at highs')
  await editor.getByRole('button', { name: 'Save' }).click()
  await expect.element(row).toHaveTextContent(/^PeaksSharedVolume at highs/)
  // The text goes along unchanged, although only the name and summary were edited.
  expect(update).toHaveBeenCalledExactlyOnceWith('Highs', { name: 'Peaks', summary: 'Volume at highs', text })
  expect(useSkillsStore.getState().skills).toMatchObject([{ id: 'own', name: 'Peaks', sharedId: 'Highs' }])

  await row.getByRole('button', { name: 'Take back' }).click()
  await page.getByRole('dialog', { name: 'Take it back?' }).getByRole('button', { name: 'Take back' }).click()
  // Only the "Gaps" row is left by then, so the locator for the second row finds nothing.
  await expect.element(row).not.toBeInTheDocument()
  expect(withdraw).toHaveBeenCalledExactlyOnceWith('Highs')
  expect(useSkillsStore.getState().skills[0]).not.toHaveProperty('sharedId')
})
