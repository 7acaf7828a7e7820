// Runs the long trials of e2e/trials/ one after the other: npm run trials -- [name...] [--seed=N] [--share=0.1]
import { basename } from 'node:path'
import { parseArgs } from 'node:util'
import { runOrExit, scriptOf } from './runTool.js'
import { listSources, refuse } from './sources.js'

const ENDING = '.trial.ts'

const { values, positionals: names } = parseArgs({
  allowPositionals: true,
  options: { seed: { type: 'string', default: '1' }, share: { type: 'string', default: '1' } },
})
const files = listSources('e2e/trials').filter((file) => file.endsWith(ENDING))
/**
 * Keyed by bare file name: e2e/trials/long.trial.ts is asked for as long.
 */
const trials = new Map(files.map((file) => [basename(file, ENDING), file]))

const unknown = names.find((name) => !trials.has(name))
if (unknown) refuse(`There is no trial ${unknown}. There are: ${[...trials.keys()].join(', ')}.`)
if (!/^\d+$/.test(values.seed)) refuse('The seed is a whole number.')
// A word becomes NaN, which fails both comparisons, so abc is refused just as 0 and 1.5 are.
if (!(Number(values.share) > 0 && Number(values.share) <= 1)) refuse('The share lies above 0, and is at most 1.')

// The trials expect the default edition.
delete process.env['KESTRUNE_EDITION']
// The Vitest process started below inherits these variables.
process.env['KESTRUNE_TRIAL_SEED'] = values.seed
process.env['KESTRUNE_TRIAL_SHARE'] = values.share

/**
 * Without names this stays empty, and Vitest runs the whole project.
 */
const chosen = names.flatMap((name) => trials.get(name) ?? [])
// A failed build ends the script here, before any trial starts.
runOrExit('tools/build.js')
runOrExit(scriptOf('vitest'), 'run', '--project', 'trials', '--no-file-parallelism', ...chosen)
