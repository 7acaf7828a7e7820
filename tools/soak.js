// Runs the *.soak.ts files, which take too long for `npm test`.
import { runOrExit } from './runTool.js'

// The soaks expect the default edition.
delete process.env['KESTRUNE_EDITION']
process.env['KESTRUNE_SOAK'] = '1'

runOrExit('node_modules/.bin/vitest', ['run', '--project', 'soak'])
