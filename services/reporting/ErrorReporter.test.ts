/*
 * Checks how captured errors are stored, batched, sent, retried and cleaned of secrets, and which
 * address they go to. Most tests let a real `ErrorReporter` run on a `TestPage` under fake time,
 * and then read the recorded requests and the page's storage. The clock starts at zero for each
 * test, so expected times are plain seconds since its start. Reports succeed unless a test
 * prepares another answer.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { writeServiceOrigins } from '#packages/core/desktop/serviceOrigins.ts'
import type { ErrorReport } from '#packages/core/wire/operationsRoutes.ts'
import { createGate, noAnswer, openTestPage, refusal, success, type TestPage } from '#services/page.testing.ts'
import type { ErrorRecord } from './errorRecords.ts'
import { buildErrorReportEndpoint, ErrorReporter, resolveErrorReportEndpoint } from './ErrorReporter.ts'

const ROUTE = 'client-errors/report'

let page: TestPage

beforeEach(async () => {
  page = await openTestPage()
  // The clock turns fake only after the page has opened. `page.close` brings the real one back.
  vi.useFakeTimers({ now: 0 })
  page.answer(ROUTE, () => success())
})

function openReporter(namespace?: string): ErrorReporter {
  const config = { enabled: true, environment: 'production', release: '1', platform: 'web', namespace }
  // The endpoint is worked out at this call, when the page's stubbed location is in place.
  const reporter = new ErrorReporter({ ...config, endpoint: resolveErrorReportEndpoint() })
  onTestFinished(() => reporter.dispose())
  return reporter
}

function captureNumbers(reporter: ErrorReporter, count: number, first = 0): void {
  // The message is the number itself, so a batch shows which records it holds: a count of 3 from 5
  // on gives `5`, `6` and `7`.
  for (let number = first; number < first + count; number++) reporter.captureMessage(String(number))
}

/**
 * There is one list for each request, whether it was accepted or not, so a batch that is sent
 * again shows up twice.
 */
const sentBatches = () =>
  page.requests.map(({ body }) => (body as ErrorReport<ErrorRecord>).records.map((record) => record.message))
/**
 * The async form lets promises settle between timers. An upload awaits its answer before it plans
 * the next step, so the plain form would leave it hanging.
 */
const passSeconds = (seconds: number) => vi.advanceTimersByTimeAsync(seconds * 1000)

test('a storm is stored once, survives a crash, and its newest 500 go out in batches', async () => {
  const crashed = openReporter()
  const write = vi.spyOn(page.storage, 'setItem')
  captureNumbers(crashed, 600)
  await passSeconds(2)
  expect(write).toHaveBeenCalledOnce()
  // Dropping the timers without `dispose` plays the crash: the first reporter does nothing more,
  // and only its stored records remain.
  vi.clearAllTimers()

  const reporter = openReporter()
  expect(reporter.getRecords()).toHaveLength(100)
  await passSeconds(180)
  // Of the 600 records, numbered 0 to 599, the oldest 100 are gone. The other 500 leave in five
  // batches of 100, oldest first.
  expect(sentBatches().map((batch) => batch[0])).toEqual(['100', '200', '300', '400', '500'])
  expect({ held: reporter.getRecords(), stored: page.storage.entries.size }).toEqual({ held: [], stored: 0 })
})

test('failures lengthen the wait, a success resets it, and coming online cuts it short', async () => {
  const reporter = openReporter()
  const sentAt: number[] = []
  // These are the first four answers. When the list is empty, `shift` gives undefined and the
  // request succeeds.
  const answers = [() => refusal(500, 'X'), noAnswer, () => refusal(503, 'X'), noAnswer]
  page.answer(ROUTE, () => (sentAt.push(Date.now() / 1000), answers.shift()?.() ?? success()))
  reporter.captureMessage('first')
  await passSeconds(750)
  reporter.captureMessage('second')
  await passSeconds(30)

  page.navigator.onLine = false
  reporter.captureMessage('third')
  await passSeconds(40)
  page.navigator.onLine = true
  page.window.dispatchEvent(new Event('online'))
  await passSeconds(1)
  // The first wait is 30 seconds. Failures stretch it to 60, 120 and 240, and then to 300 instead
  // of 480. The success at 750 brings it back to 30, so the second message leaves at 780. The
  // third would be due at 810, but the page is offline until 820 and the event sends it at once.
  expect(sentAt).toEqual([30, 90, 210, 450, 750, 780, 820])
})

test.each([400, 413])('a batch refused with %i does not block the next', async (status) => {
  // One record more than a batch holds: 0 to 99 fill the first, and 100 is left for the second.
  captureNumbers(openReporter(), 101)
  page.answerOnce(ROUTE, () => refusal(status, 'X'))
  await passSeconds(60)
  // Had the refused batch been kept for another try, the second request would start with `0`.
  expect(sentBatches()[1]).toEqual(['100'])
})

test('a change of user adds to the reports stored under the new name, even during an upload', async () => {
  const earlier = openReporter('ada')
  earlier.captureMessage('of ada')
  // No time passes before this call, so `dispose` itself has to store the record for the later
  // reporter to find.
  earlier.dispose()

  const reporter = openReporter(' ')
  const gate = createGate()
  page.answerOnce(ROUTE, () => gate.wait().then(success))
  reporter.captureMessage('anonymous')
  await passSeconds(30)
  // The upload of the first record is still held at the gate when the name changes. Its record
  // moves to the new name, and no entry of the old name may remain.
  reporter.setNamespace('ada')
  expect([...page.storage.entries.keys()]).toEqual(['ks_errors_ada'])
  gate.release()
  await passSeconds(30)
  // The record accepted during the change isn't sent a second time with those of the new name.
  expect(sentBatches()).toEqual([['anonymous'], ['of ada']])
})

test('neither a secret nor a context with a cycle nor a full storage spoils a report', async () => {
  const reporter = openReporter()
  page.storage.isFull = true
  const cycle: Record<string, unknown> = {}
  // The context contains itself, which `JSON.stringify` refuses with an error. The report must
  // still go out.
  reporter.captureException(new Error('cyclic'), Object.assign(cycle, { cycle }))
  reporter.addBreadcrumb({ address: 'https://app.example/auth/callback?code=SECRET&state=x' })
  reporter.captureException(new Error('Bearer SECRET at /#handoff=SECRET'), { form: { newPassword: 'SECRET' } })
  await passSeconds(30)
  expect(sentBatches()).toEqual([['cyclic', 'Bearer [hidden] at /#handoff=[hidden]']])
  // The whole body is searched, breadcrumbs and context included, and also what was written to the
  // console.
  expect(JSON.stringify([page.requests[0]!.body, page.logged])).not.toContain('SECRET')
})

// A page with a web origin reports to that origin, even if a service is named. Otherwise the
// service is used, without doubling its final slash, and with neither the endpoint is empty.
test.each([
  ['https://app.example', 'https://api.example', 'https://app.example/api/v1/client-errors/report'],
  ['file://', 'https://api.example/', 'https://api.example/api/v1/client-errors/report'],
  // The host names the service of a desktop page, whose own address leads nowhere.
  ['', 'https://api.example', 'https://api.example/api/v1/client-errors/report'],
  ['file://', '', ''],
])('a page at %s with the service at "%s" reports to "%s"', (pageOrigin, service, endpoint) => {
  expect(buildErrorReportEndpoint(pageOrigin, service)).toBe(endpoint)
})

test('a desktop page, whose own address leads nowhere, reports to the service that the host names', async () => {
  const content = writeServiceOrigins({ operations: 'https://api.example', data: 'https://data.example' })
  // This stub gives the same content for whatever selector is asked.
  vi.stubGlobal('document', { querySelector: () => ({ getAttribute: () => content }) })
  vi.stubGlobal('location', new URL('https://kestrune.localhost/'))
  // A page reads its host once, when its code loads. The tests after this one load theirs anew.
  vi.resetModules()
  onTestFinished(() => void vi.unstubAllGlobals().resetModules())
  // The import has to follow the stubs and the reset. The copy imported at the top of the file was
  // loaded before this page existed.
  const desktop = await import('./ErrorReporter.ts')
  expect(desktop.resolveErrorReportEndpoint()).toBe('https://api.example/api/v1/client-errors/report')
})
