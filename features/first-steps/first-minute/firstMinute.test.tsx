/*
 * Runs the tour in a browser page against the real stores, so a click, a store update and the
 * screen that follows are checked together. Before each test a fresh workspace shows a stock that
 * nobody watches, the watchlist holds one index, and a journey is open at the doors. Tests move on
 * by pressing buttons or by writing to the stores, which the step tracker then notices. Small
 * numbers such as 2 or 3 take the place of the clock's time.
 */
import { beforeEach, expect, onTestFinished, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { getAgentRequest } from '#agent/asking/entry/agentRequests.ts'
import { speak } from '#app/i18n/speak.testing.ts'
import '#app/kit/theme/theme.testing.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { useOnboardingStore } from '#state/onboarding/useOnboardingStore.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { openWorkspace, usStock, workspace } from '#state/workspace/workspace.testing.ts'
import { FirstMinuteHost } from './FirstMinuteFlow.tsx'

const INDEX: StockInfo = { code: '000001', name: 'SSE Composite', market: 'SH', type: 'index' }
const STOCK = usStock('AAPL')

const store = useOnboardingStore.getState
/**
 * Reads the store afresh on each call, so a result is never stale. The assertion holds because a
 * journey is opened before each test.
 */
const journey = () => store().journey!
const tour = page.getByRole('region')
const press = (name: string | RegExp) => tour.getByRole('button', { name }).click()

beforeEach(async () => {
  await openWorkspace()
  await speak('en')
  useAppStore.setState({ currentSymbol: STOCK, watchlist: [INDEX] })
  // The journey and the language are set before the render, as the tests find buttons by their
  // English names.
  store().openJourney(1)
  await render(<FirstMinuteHost />)
})

test('looking around alone ends the tour at once, and the next one starts at the door', async () => {
  await press('Not now')
  await expect.element(tour).not.toBeInTheDocument()
  expect(journey()).toMatchObject({ door: 'explore', outcome: 'dismissed' })
  store().openJourney(2)
  await expect.element(tour).toHaveAccessibleName('One chart, one minute')
  expect(journey().runs).toBe(2)
})

test('without a reading there are no levels to mark, and nothing to say more plainly', async () => {
  await press(/^Show me around/)
  await press(/^Keep/)
  await press('Skip')
  // One press on the reading screen skips two steps, since levels can only be marked after a
  // reading.
  expect(journey().skipped).toEqual({ read: expect.any(Number), draw: expect.any(Number) })
  // The stock on the chart is now watched and is no index, so the tracker completes the last step
  // without a press on the star.
  useAppStore.setState({ watchlist: [INDEX, STOCK] })
  await expect.element(tour).toHaveTextContent('The Agent reads its chart whenever you ask.')
  expect(tour.getByRole('button', { name: 'Ask in plain words' }).elements()).toEqual([])
})

test('a popular instrument comes onto the chart, and a tour without its levels does not claim them', async () => {
  await press(/^Show me around/)
  await press('Bitcoin')
  await expect.element(tour).toHaveAccessibleName('Let the Agent read the chart')
  expect(workspace().currentSymbol).toMatchObject({ code: 'BTC/USDT' })
  // Completes the reading directly, without an answer of the Agent. The Skip that follows is then
  // the one of the drawing step, and skips that step alone.
  store().completeJourneyStep('read', 3)
  await press('Skip')
  store().completeJourneyStep('star', 4)
  await expect.element(tour).toHaveTextContent('Bitcoin is on your watchlist, and the Agent has read its chart.')
  await press('Ask in plain words')
  expect(getAgentRequest()).toMatchObject({ prompt: 'In plain words, what does this chart tell me?' })
})

test('an index that was watched from the start is no choice of the user, one that they add is', async () => {
  const toStar = ['pick', 'read', 'draw'] as const
  store().chooseDoor('novice', 2)
  for (const step of toStar) store().completeJourneyStep(step, 3)
  await expect.element(tour).toHaveTextContent('The star adds it')
  // This index was never seen outside the watchlist during the step, so the tracker leaves the
  // step open.
  useAppStore.setState({ currentSymbol: INDEX })
  await expect.element(tour).toHaveTextContent('SSE Composite is in your watchlist from the start.')
  expect(journey().steps.star).toBeUndefined()
  // Taking the index out lets the tracker note it as unwatched. Only after that does adding it
  // again count as a choice.
  useAppStore.setState({ watchlist: [] })
  await expect.element(tour).toHaveTextContent('The star adds it')
  useAppStore.setState({ watchlist: [INDEX] })
  await expect.poll(() => journey().steps.star).toBeGreaterThan(0)
})

test('the end of the tour names what it was about, whatever the chart shows by then', async () => {
  store().chooseDoor('novice', 2)
  for (const step of ['pick', 'read', 'draw', 'star'] as const) store().completeJourneyStep(step, 3)
  // The chart goes from the stock to an index and then to nothing, while the closing text must
  // stay the same.
  for (const currentSymbol of [STOCK, INDEX, null]) {
    useAppStore.setState({ currentSymbol })
    await expect
      .element(tour)
      .toHaveTextContent('Qiaomo Software is on your watchlist, and its levels are on the chart.')
  }
})

test('Escape makes the window small, but not while somebody types', async () => {
  const field = document.body.appendChild(document.createElement('textarea'))
  // Removes the field even when an expectation fails, so that it cannot hold the focus in a later
  // test.
  onTestFinished(() => field.remove())
  field.focus()
  await userEvent.keyboard('{Escape}')
  await expect.element(tour).toBeVisible()
  // With the focus out of the field, the same key now counts for the tour.
  field.blur()
  await userEvent.keyboard('{Escape}')
  await expect.element(tour).not.toBeInTheDocument()
  await page.getByRole('button', { name: 'Tour' }).click()
  await expect.element(tour).toHaveAccessibleName('One chart, one minute')
})

test('the keyboard goes on in whatever takes the place of a pressed button', async () => {
  const hasFocus = () => tour.element().contains(document.activeElement)
  await press('Minimize the tour')
  await expect.element(page.getByRole('button', { name: 'Tour' })).toHaveFocus()
  await userEvent.keyboard('{Enter}')
  // Polls, since the focus may move only some time after the window is back.
  await expect.poll(hasFocus).toBe(true)
  await press(/^Show me around/)
  await expect.element(tour).toHaveAccessibleName('Pick what you want to see')
  expect(hasFocus()).toBe(true)
  await press('Minimize the tour')
  // The small button carries the progress once the newcomer's steps have begun; at the doors it
  // was plain "Tour".
  await expect.element(page.getByRole('button', { name: 'Tour · 1 of 4' })).toHaveFocus()
})

test('the sign-in form hides the window, which comes back with the same screen', async () => {
  await press(/^Show me around/)
  workspace().openAccountModal()
  await expect.element(tour).not.toBeInTheDocument()
  workspace().setAccountModalVisible(false)
  await expect.element(tour).toHaveAccessibleName('Pick what you want to see')
  await expect.element(tour.getByRole('img')).toHaveAccessibleName('Step 1 of 4')
})

test('what a trader has pasted outlives a visit to the map', async () => {
  await press(/^I know/)
  await tour.getByRole('textbox').fill('AAPL')
  await press('See more')
  // The map replaces the trader's screen, so the text must be kept somewhere that outlives the
  // field.
  await press('Back')
  await expect.element(tour.getByRole('textbox')).toHaveValue('AAPL')
})
