// Types, lint, format and catalogues, side by side. With folder names it reports only on those.
import { checkCatalogs } from './check/checkCatalogs.js'
import { checkTypes } from './check/checkTypes.js'
import { runTool } from './runTool.js'
import { namedPaths } from './sources.js'

const paths = namedPaths()
const faultsOf = async (/** @type {'oxfmt' | 'oxlint'} */ tool, /** @type {string[]} */ args) => {
  const { ok, output } = await runTool(tool, [...args, '--no-error-on-unmatched-pattern', ...paths])
  return ok ? [] : [output]
}

const checks = {
  types: checkTypes(paths),
  lint: faultsOf('oxlint', ['--config=oxlint.config.js', '--format=unix']),
  format: faultsOf('oxfmt', ['--check']),
  catalogues: checkCatalogs(paths),
}

for (const [name, check] of Object.entries(checks)) {
  const faults = await check
  console.log([`${faults.length > 0 ? '✗' : '✓'} ${name}`, ...faults].join('\n'))
  if (faults.length > 0) process.exitCode = 1
}
