/*
 * Runs several real locks inside one process against a temporary folder, covering a crowded start,
 * a handover and leftover files.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { InstanceLock } from './InstanceLock.ts'

/** It goes with the test, after the locks in it are released. */
function createFolder(name = '') {
  const folder = mkdtempSync(join(tmpdir(), `kestrune-${name}`))
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }))
  return folder
}

function createLock(folder: string) {
  const lock = new InstanceLock(folder)
  // These callbacks run in reverse order, so a lock made after its folder is released before the
  // folder is removed.
  onTestFinished(() => lock.release())
  return lock
}

test.each([
  { name: 'a short folder', folder: '' },
  { name: 'a folder too long for a socket', folder: 'x'.repeat(120) },
])('of many that start at once in $name, one is first and hears of the others', async ({ folder }) => {
  const root = createFolder(folder)
  const hear = vi.fn()
  const starts = Array.from({ length: 12 }, (_, index) => createLock(root).take([`--start=${index}`], hear))
  const first = (await Promise.all(starts)).flatMap((isFirst, index) => (isFirst ? [index] : []))
  expect(first).toHaveLength(1)
  // Twelve starts less one winner leave eleven command lines to hear.
  await expect.poll(() => hear.mock.calls.length).toBe(11)
})

test('of those that come while the first ends, one takes its place', async () => {
  const root = createFolder()
  const [first, next] = [createLock(root), createLock(root)]
  const hear = vi.fn()
  await first.take([], hear)
  // From here the first lock drops each connection unanswered, so the later ones keep polling
  // instead of resolving with false.
  first.isLeaving = true
  const isNextFirst = next.take([], () => {})
  const isLastFirst = createLock(root).take(['--last'], () => {})
  // At 50 ms between polls, this leaves time for several attempts.
  await new Promise((resolve) => setTimeout(resolve, 200))
  expect(hear).not.toHaveBeenCalled()
  first.release()
  expect(Number(await isNextFirst) + Number(await isLastFirst)).toBe(1)
})

test('what a killed instance has left keeps nobody out', async () => {
  const folder = createFolder()
  // The lock is the system's hold on the file, not its existence, and the leftover socket path is
  // cleared before listening.
  writeFileSync(join(folder, 'instance.lock'), '')
  writeFileSync(join(folder, 'instance.sock'), '')
  expect(await createLock(folder).take([], () => {})).toBe(true)
})
