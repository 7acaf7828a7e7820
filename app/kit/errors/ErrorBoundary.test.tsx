/*
 * Renders a child that throws, and checks that the fallback takes its place, the text beside it
 * survives and a single report goes out.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { initErrorReporter } from '#services/reporting/reporterSlot.ts'
import { ErrorBoundary } from './ErrorBoundary.tsx'

function Thrower({ thrown }: { thrown: unknown }): never {
  throw thrown
}

// JavaScript can throw any value, so the boundary has to make an Error of each. Null, for example,
// is reported with the message "null".
test.each([
  { thrown: new Error('Broken'), message: 'Broken' },
  { thrown: 'only a text', message: 'only a text' },
  { thrown: null, message: 'null' },
])('"$message" is reported and replaced by the fallback, even when the callback fails', async ({ thrown, message }) => {
  for (const level of ['warn', 'error'] as const) vi.spyOn(console, level).mockImplementation(() => {})
  onTestFinished(() => void vi.restoreAllMocks())
  const reporter = initErrorReporter({
    enabled: true,
    environment: 'test',
    release: '1',
    platform: 'web',
    endpoint: '',
  })
  // The boundary catches this second failure and logs it as a warning, so it neither reaches the
  // page nor adds a report.
  const onError = vi.fn(() => {
    throw new Error('The callback fails too')
  })
  const { container } = await render(
    <p>
      Beside it,
      <ErrorBoundary fallback=" the fallback" onError={onError}>
        <Thrower thrown={thrown} />
      </ErrorBoundary>
    </p>,
  )
  expect(container.textContent).toBe('Beside it, the fallback')
  expect(reporter.getRecords()).toMatchObject([{ message, context: { source: 'ErrorBoundary' } }])
  expect(onError).toHaveBeenCalledOnce()
})
