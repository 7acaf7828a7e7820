// The page has exactly one current error reporter. Whoever captures a failure asks for it anew each time.
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { ErrorReporter, type ErrorReporterConfig } from './ErrorReporter.ts'

type PageErrorReporter = Pick<ErrorReporter, Exclude<keyof NoopErrorReporter, 'getConfig'>> & {
  getConfig(): Pick<ErrorReporterConfig, 'environment' | 'release' | 'enabled'>
}

/** Stands in before the reporter is set up, and while reporting is disabled. */
export class NoopErrorReporter {
  captureException(): void {}
  captureMessage(): void {}
  setUser(): void {}
  addBreadcrumb(): void {}
  setNamespace(): void {}
  clearRecords(): void {}

  getRecords(): never[] {
    return []
  }

  exportRecords(): string {
    return JSON.stringify({ exportedAt: new Date().toISOString(), recordCount: 0, records: [] })
  }

  getConfig() {
    return { environment: 'unknown', release: '0.0.0', enabled: false }
  }
}

const log = createLogger('ErrorReporter')

let current: PageErrorReporter = new NoopErrorReporter()

onStartFresh(emptySlot)

export function getErrorReporter(): PageErrorReporter {
  return current
}

export function initErrorReporter(config: ErrorReporterConfig): PageErrorReporter {
  emptySlot()
  if (config.enabled) current = new ErrorReporter(config)
  else log.info('错误上报服务已禁用')
  return current
}

/** Anything can be thrown, even an object that refuses to become text. */
export function toError(thrown: unknown): Error {
  try {
    return thrown instanceof Error ? thrown : new Error(String(thrown))
  } catch {
    return new Error('A value was thrown that has no text form.')
  }
}

function emptySlot(): void {
  if (current instanceof ErrorReporter) current.dispose()
  current = new NoopErrorReporter()
}
