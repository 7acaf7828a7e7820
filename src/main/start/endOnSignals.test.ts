/*
 * Plays signals and the shell's answers against fake timers, to see when the program is ended and
 * when a refusal calls that off.
 */
import { EventEmitter } from 'node:events'
import { expect, onTestFinished, test, vi } from 'vitest'
import { FakeShell } from '#src/main/shell/FakeShell.testing.ts'
import { endOnSignals } from './endOnSignals.ts'

test('a closed terminal waits for the answer about unsaved work, and "Cancel" keeps the program', () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const shell = new FakeShell()
  const quit = vi.spyOn(shell, 'quit').mockImplementation(() => void shell.emit('quit-asks'))
  const signals = new EventEmitter()
  endOnSignals(shell, signals as NodeJS.Process)
  signals.emit('SIGHUP')
  vi.advanceTimersByTime(500)
  signals.emit('SIGTERM')
  vi.advanceTimersByTime(10_000)
  shell.emit('quit-refused')
  // Well past the 60 seconds for an answer: a timer that outlived the refusal would have ended the
  // program by now.
  vi.advanceTimersByTime(100_000)
  expect({ asked: quit.mock.calls.length, ended: shell.exitCode }).toEqual({ asked: 1, ended: undefined })

  quit.mockReturnValue()
  shell.emit('quit-asks')
  signals.emit('SIGHUP')
  // Longer than the 5 seconds for saving, but the question came before the signal and has raised
  // the limit to 60.
  vi.advanceTimersByTime(10_000)
  expect(shell.exitCode, 'while a quit in the window waits for its answer').toBeUndefined()
  shell.emit('quit-refused')

  signals.emit('SIGINT')
  vi.advanceTimersByTime(5000)
  expect(shell.exitCode).toBe(0)
})
