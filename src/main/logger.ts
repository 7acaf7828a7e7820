import { createLogger, parseLogLevel, type Level, type Logger } from '#packages/core/logging/createLogger.ts'
import { isDevelopmentMode } from './runMode.ts'

const lowestLevel = chooseMainLogLevel()

/** Returns a logger whose lines begin with `[Main:moduleName]`. */
export function createMainLogger(moduleName: string): Logger {
  return createLogger(`Main:${moduleName}`, lowestLevel)
}

/** The host's own setting wins even when it names no level, and then the default counts. */
export function chooseMainLogLevel(): Level {
  const named = parseLogLevel(process.env['KS_MAIN_LOG_LEVEL'] ?? process.env['KS_LOG_LEVEL'])
  return named ?? (isDevelopmentMode() ? 'debug' : 'warn')
}
