// Runs the journeys and the *.pictures.ts sweeps, and saves their screenshots. With folder names, only those.
import { runOrExit, scriptOf } from './runTool.js'
import { isWithin, listSources, namedPaths, refuse } from './sources.js'

// The journeys expect the default edition.
delete process.env['KESTRUNE_EDITION']
process.env['KESTRUNE_PICTURES'] = '1'

const paths = namedPaths()
const journeys = listSources('e2e').filter((file) => /\.(test|pictures)\.ts$/.test(file) && isWithin(file, paths))
if (journeys.length === 0) refuse('Pictures are taken by the journeys in e2e/, and none lies in the folders named.')

runOrExit('tools/build.js')
runOrExit(scriptOf('vitest'), 'run', '--project', 'journeys', ...journeys)
