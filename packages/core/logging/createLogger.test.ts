/*
 * Checks how settings choose the log level, and that a logger drops lines below its level.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { chooseLogLevel, createLogger } from './createLogger.ts'

// An explicit level beats the development default of debug. Level names mind case, so INFO counts
// as unknown and gives warn.
test.each([
  [{ KS_LOG_LEVEL: 'info', NODE_ENV: 'development' }, 'info'],
  [{ KS_LOG_LEVEL: 'INFO' }, 'warn'],
  [{ NODE_ENV: 'development' }, 'debug'],
])('%j logs from %s', (settings, level) => {
  expect(chooseLogLevel(settings)).toBe(level)
})

test('writes lines from the level on, behind the name of their module', () => {
  const info = vi.spyOn(console, 'info').mockReturnValue()
  const warn = vi.spyOn(console, 'warn').mockReturnValue()
  onTestFinished(() => void vi.restoreAllMocks())
  const log = createLogger('Feed')
  log.info('connected')
  log.warn('late', { ms: 5 })
  expect(info).not.toHaveBeenCalled()
  expect(warn).toHaveBeenCalledWith('[Feed]', 'late', { ms: 5 })
})
