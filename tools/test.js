// Check, build, all tests. With folder names: the check and the tests of those folders only.
import { spawnSync } from 'node:child_process'
import { isWithin, listSources, namedPaths } from './sources.js'

// Each test says by its file's name which edition it expects; the journeys expect the default one.
delete process.env['KESTRUNE_EDITION']

const paths = namedPaths()
const tests = listSources().filter((file) => /\.test\.tsx?$/.test(file) && isWithin(file, paths))

run(process.execPath, ['tools/check.js', ...paths])
if (tests.some((file) => file.startsWith('e2e/'))) run(process.execPath, ['tools/build.js'])
if (tests.length > 0) run('node_modules/.bin/vitest', ['run', ...(paths.length > 0 ? tests : [])])

function run(/** @type {string} */ command, /** @type {string[]} */ args) {
  const { status } = spawnSync(command, args, { stdio: 'inherit' })
  if (status !== 0) process.exit(status ?? 1)
}
