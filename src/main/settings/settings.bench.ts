/*
 * Measures one small `set` in a store of 100 values with 100,000 characters each against the file
 * work it can't avoid, writing and renaming about as many bytes.
 */
import { mkdtempSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { compareSpeed } from '#tools/testing/compareSpeed.ts'
import { initStorage, settingsFilePath } from './SettingsStore.ts'

const VALUE_LENGTH = 100_000
const VALUES = 100

const folder = mkdtempSync(join(tmpdir(), 'kestrune-settings-'))
const store = initStorage(folder)
store.change(Array.from({ length: VALUES }, (_, index) => [`ann:value-${index}`, 'x'.repeat(VALUE_LENGTH)]))
const sameSize = readFileSync(settingsFilePath(folder))
const [written, renamed] = [join(folder, 'written'), join(folder, 'renamed')]
let revision = 0

await compareSpeed({
  name: 'storing 1 kB beside 10 MB, against writing and renaming a file of that size',
  goal: 1.5,
  // The rising number makes every value a new one, as the store would skip an equal value without
  // writing.
  subject: () => store.set('ann:uiZoom', `${revision++}`.padEnd(1000)),
  baseline() {
    writeFileSync(written, sameSize)
    renameSync(written, renamed)
  },
})
rmSync(folder, { recursive: true })
