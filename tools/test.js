// Check, build, all tests. With folder names: the check and the tests of those folders only.
import { runAllOrExit, runOrExit, scriptOf } from './runTool.js'
import { isWithin, listSources, namedPaths } from './sources.js'

// Each test says by its file's name which edition it expects; the journeys expect the default one.
delete process.env['KESTRUNE_EDITION']

const paths = namedPaths()
const tests = listSources().filter((file) => /\.test\.tsx?$/.test(file) && isWithin(file, paths))
const hasJourneys = tests.some((file) => file.startsWith('e2e/'))

await runAllOrExit(['tools/check.js', ...paths], ...(hasJourneys ? [['tools/build.js']] : []))
if (tests.length > 0) runOrExit(scriptOf('vitest'), 'run', ...(paths.length > 0 ? tests : []))
