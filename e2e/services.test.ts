// The built services in a process of their own, called from a browser. The terms page serves as a blank page of their origin.
import type { Page } from 'playwright'
import { expect, test } from 'vitest'
import { photograph, PHONE } from '#e2e/harness/openPage.ts'
import { OwnStage } from '#e2e/harness/OwnStage.ts'
import { HOUR_MS, MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import { DATA_ROUTES } from '#packages/core/wire/dataRoutes.ts'
import { LEGAL_PATHS, OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'

/**
 * A fixed start lets later times be given as minutes since then.
 */
const START_MS = Date.parse('2026-03-03T10:00:00+08:00')

/**
 * The request carries no token of its own, so the session is recognised by what the browser sends
 * along by itself.
 */
const refresh = (page: Page) =>
  page.evaluate(async (path) => {
    const reply = await fetch(path, { method: 'POST', headers: { 'X-Client-Type': 'web' } })
    return ((await reply.json()) as { data: { token: string } }).data.token
  }, OPERATIONS_ROUTES.refresh)

/** Returns the status of a request for quotes, and the market's and the page's minutes since the start. */
const askForQuotes = (page: Page, token: string) =>
  page.evaluate(
    async ({ address, token, startMs, minuteMs }) => {
      const headers = { Authorization: `Bearer ${token}` }
      // The empty list asks for no instrument; only the status and the time of the answer matter.
      const reply = await fetch(address, { method: 'POST', headers, body: '{"instrumentIds":[]}' })
      const { asOfMs } = (await reply.json()) as { asOfMs: number }
      // Rounds to the nearest ten minutes, so that the test's own running time does not show: 3
      // minutes become 0, and 64 become 60.
      const [market, page] = [asOfMs, Date.now()].map((timeMs) => Math.round((timeMs - startMs) / minuteMs / 10) * 10)
      return { status: reply.status, market, page }
    },
    { address: `http://127.0.0.1:8020${DATA_ROUTES.quotes}`, token, startMs: START_MS, minuteMs: MINUTE_MS },
  )

test('a browser stays signed in through an hour of sleep and a killed service', async () => {
  const stage = await OwnStage.open({ timeMs: START_MS })
  const page = await stage.openProduct(LEGAL_PATHS.terms, { account: 'fresh', ...PHONE })
  await photograph(page, 'services/terms')
  const token = await refresh(page)
  expect(await askForQuotes(page, token)).toEqual({ status: 200, market: 0, page: 0 })

  await stage.setTime(START_MS + HOUR_MS)
  // Only the status is compared, because a refusal has no market time to compute with.
  expect(await askForQuotes(page, token)).toMatchObject({ status: 401 })
  await stage.stop()
  // With the service stopped there is no reply at all, so fetch itself fails instead of returning
  // an error status.
  await expect(refresh(page)).rejects.toThrow('Failed to fetch')
  await stage.start()
  // The page was never reloaded or signed in again, so the session must have outlasted the
  // service's process. Both clocks now read 60 minutes.
  const renewed = await refresh(page)
  expect(await askForQuotes(page, renewed)).toEqual({ status: 200, market: 60, page: 60 })

  await stage.addFaults({ kind: 'route', path: DATA_ROUTES.quotes, status: 503 })
  expect(await askForQuotes(page, renewed)).toMatchObject({ status: 503 })
  await stage.clearFaults()
  // The same token works again, so an outage of this route does not cost the user the session.
  expect(await askForQuotes(page, renewed)).toMatchObject({ status: 200 })
})

test('only the first start prints a password, and nothing prints any other secret than the codes', async () => {
  const stage = await OwnStage.open()
  expect(stage.output).toMatch(/Password: +\w{16}\n[^]+\/#handoff=/)
  await stage.stop()
  await stage.start()
  await stage.registerAccount()
  // The list is compared as a whole: a fourth line, such as a password printed again, would fail
  // the test.
  expect(stage.output.trim().split('\n')).toEqual([
    expect.stringContaining(`Open ${stage.address.productOrigin} `),
    expect.stringContaining('owner@kestrune.example'),
    expect.stringMatching(/^Verification code for \S+ \(register\): \d{6}$/),
  ])
})
