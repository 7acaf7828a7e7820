/*
 * Runs the real compiler on a throwaway project of two files but asks about `ours.ts` only, so
 * each case shows whose faults get through.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, relative, sep } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { checkTypes } from './checkTypes.js'

const SOUND = 'export const count: number = 1'
const MISTYPED = 'export const count: number = "1"'

test.each([
  { name: 'our own fault is named', ours: MISTYPED, theirs: MISTYPED, named: ['ours.ts'] },
  { name: 'a fault elsewhere is not ours', ours: SOUND, theirs: MISTYPED, named: [] },
  { name: 'a file elsewhere that stops the compiler is named', ours: MISTYPED, theirs: '(', named: ['theirs.ts'] },
])('$name', async ({ ours, theirs, named }) => {
  // The compiler prints paths relative to the working directory, with forward slashes; the folder
  // is written likewise, so that its faults match.
  const folder = relative('.', mkdtempSync(join(tmpdir(), 'types-'))).replaceAll(sep, '/')
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const config = JSON.stringify({ compilerOptions: { noEmit: true, lib: ['es5'] } })
  for (const [file, text] of Object.entries({ 'tsconfig.json': config, 'ours.ts': ours, 'theirs.ts': theirs }))
    writeFileSync(join(folder, file), text)
  const faults = await checkTypes([`${folder}/ours.ts`], [folder])
  // With `(` in `theirs.ts`, the first run names only that file and is filtered to nothing; the
  // second, with `--noCheck`, names it again.
  expect(faults.join().match(/\w+\.ts/g) ?? []).toEqual(named)
})
