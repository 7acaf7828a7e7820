const LEVELS = ['debug', 'info', 'warn', 'error'] as const
export type Level = (typeof LEVELS)[number]

export type Logger = Record<Level, (...values: unknown[]) => void>

/** Only Node processes have an environment; pages and workers log warnings and errors. */
const environment = (globalThis as { process?: { env?: Record<string, string | undefined> } }).process?.env ?? {}
const ownLowestLevel = chooseLogLevel(environment)

/** Returns a logger whose lines begin with `[moduleName]`. */
export function createLogger(moduleName: string, lowestLevel = ownLowestLevel): Logger {
  const writer = (level: Level) =>
    LEVELS.indexOf(level) < LEVELS.indexOf(lowestLevel)
      ? () => {}
      : (...values: unknown[]) => console[level](`[${moduleName}]`, ...values)
  return { debug: writer('debug'), info: writer('info'), warn: writer('warn'), error: writer('error') }
}

/** The same logger, under the name that the stream clients use for it. */
export const createSharedLogger = createLogger

export function chooseLogLevel(settings: Record<string, string | undefined>): Level {
  return parseLogLevel(settings['KS_LOG_LEVEL']) ?? (settings['NODE_ENV'] === 'development' ? 'debug' : 'warn')
}

export function parseLogLevel(text: string | undefined): Level | undefined {
  return LEVELS.find((level) => level === text)
}
