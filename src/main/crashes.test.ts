/*
 * Checks how crashes are recorded, sent and limited, and when they switch graphics acceleration
 * off. Crashes are simulated by events on the test shell, its windows and a stand-alone emitter
 * for the host process. Records are real files in the `crashes` folder of the test host, so
 * several tests wait for the disk before they look.
 */
import { EventEmitter } from 'node:events'
import { eventually } from '#tools/testing/eventually.ts'
import { readdirSync, utimesSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { GpuAcceleration } from './GpuAcceleration.ts'
import { MainCrashReporter } from './MainCrashReporter.ts'
import { openTestHost } from './openTestHost.testing.ts'

function openReporter() {
  const host = openTestHost()
  // Answers every submission with 500, so nothing leaves the machine.
  const fetch = vi.fn<typeof globalThis.fetch>(async () => new Response(null, { status: 500 }))
  host.shell.fetch = fetch
  // An emitter of its own keeps the simulated exceptions away from the process that runs the
  // tests.
  const hostProcess = new EventEmitter()
  const { shell, gate } = host
  const reporter = new MainCrashReporter({ shell, gate, submitUrl: 'http://127.0.0.1/crash', hostProcess })
  const folder = join(shell.userDataDir, 'crashes')
  return { ...host, fetch, hostProcess, reporter, folder }
}

test('every process that ends unexpectedly leaves a record, which is sent', async () => {
  const { shell, hostProcess, reporter, fetch, openMainWindow } = openReporter()
  const window = await openMainWindow()
  reporter.watchWindow(window)
  window.emit('page-gone', { reason: 'crashed', exitCode: 139 })
  shell.emit('child-gone', { type: 'GPU', reason: 'oom', exitCode: 1 })
  shell.emit('child-gone', { type: 'Utility', reason: 'killed', exitCode: 9 })
  hostProcess.emit('unhandledRejection', 'boom')
  // A record is sent after it is written, so four calls also mean that four records can be read.
  await eventually(() => expect(fetch).toHaveBeenCalledTimes(4))
  const records = await reporter.getRecentCrashes()
  expect(records.map(({ type, reason }) => `${type}: ${reason}`).sort()).toEqual([
    'gpu: oom',
    'main: Unhandled rejection: boom',
    'plugin: killed',
    'renderer: crashed',
  ])
  // Each is sent once it is on the disk, in whichever order that happens.
  const sent = fetch.mock.calls.map(([, request]) => JSON.parse(request!.body as string) as object)
  expect(sent).toContainEqual(expect.objectContaining({ exitCode: 139, version: '1.2.3' }))
})

test('the first uncaught exception ends the host, but not before its record is written', async () => {
  // Holds the timer that ends the host, so the state before and after it can be seen.
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  const { shell, hostProcess, reporter } = openReporter()
  const record = vi.spyOn(reporter, 'recordCrash')
  hostProcess.emit('uncaughtException', new Error('broken'))
  hostProcess.emit('uncaughtException', new Error('broken by the end'))
  // Each look of `eventually` turns the fake clock on. While the disk is busy, that would end the host.
  await record.mock.results[0]!.value
  // The array must match in length too: the second exception has left no record.
  expect(await reporter.getRecentCrashes()).toMatchObject([{ reason: 'broken' }])
  expect(shell.exitCode).toBeUndefined()
  vi.advanceTimersByTime(1000)
  vi.useRealTimers()
  expect(shell.exitCode).toBe(1)
})

test('a page’s report is cut to size, and its id never leads out of the folder', async () => {
  const { shell, folder, openMainWindow } = openReporter()
  const window = await openMainWindow()
  // Every field is out of bounds: the type claims another process, the reason and the lines are
  // too long, and there are 25 log entries, the first of them no text.
  const report = {
    id: '../../x',
    type: 'main',
    reason: 'r'.repeat(1500),
    logs: [1, ...Array(24).fill('l'.repeat(600))],
  }
  await shell.invoke(window, 'crash-renderer-report', report)
  const ask = () => shell.invoke(window, 'crash-get-recent') as Promise<{ reason: string; logs: string[] }[]>
  await eventually(async () => expect(await ask()).toMatchObject([{ id: '../../x', type: 'renderer' }]))
  const [record] = await ask()
  // The first 20 entries are kept. The number 1 becomes an empty text instead of being dropped, so
  // the others keep their places.
  expect([record!.reason.length, record!.logs.length, record!.logs[0], record!.logs[1]!.length]).toEqual([
    1000,
    20,
    '',
    500,
  ])
  // The id stays in the record's content, while the file name is made without it.
  expect(readdirSync(folder)).toEqual([expect.stringMatching(/^crash-\d+-\w+\.json$/)])
})

test('the ten newest records stay, and an unfinished one hides no other', async () => {
  const { reporter, folder } = openReporter()
  for (let index = 0; index < 12; index++) {
    const path = join(folder, `crash-${index}.json`)
    writeFileSync(path, index === 11 ? '{"id":' : JSON.stringify({ id: String(index) }))
    // Sets the age explicitly, as files written this quickly could share a time.
    utimesSync(path, index, index)
  }
  await reporter.cleanupOldCrashes()
  // Cleaning leaves 2 to 11. The newest, 11, is cut off in the middle and can't be parsed, so nine
  // are listed.
  expect((await reporter.getRecentCrashes()).map(({ id }) => id)).toEqual([10, 9, 8, 7, 6, 5, 4, 3, 2].map(String))
})

test('three crashes of the graphics process switch acceleration off, unless a quiet run lies between', () => {
  const { shell } = openTestHost()
  const gpu = new GpuAcceleration(shell.userDataDir)
  const crash = (times: number) => {
    for (let index = 0; index < times; index++) gpu.recordGpuProcessCrash()
  }
  crash(2)
  // Four minutes are too short to clear the count.
  gpu.resetCrashCountIfHealthy(Date.now() + 240_000)
  expect(gpu.getGpuAccelerationState().crashCount).toBe(2)
  gpu.resetCrashCountIfHealthy(Date.now() + 301_000)
  crash(4)
  // Four crashes count as 3: counting stops once acceleration is off.
  expect(gpu.getGpuAccelerationState()).toMatchObject({ crashCount: 3, disabled: true, disabledBy: 'auto' })
  // Switching it on by hand also clears the count, or the very next crash would reach the limit
  // again.
  expect(gpu.setGpuAccelerationEnabled(true)).toMatchObject({ crashCount: 0, disabled: false, disabledBy: null })
})
