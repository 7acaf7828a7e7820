import { runTool } from '#tools/runTool.js'
import { isWithin } from '#tools/sources.js'

/** Pages, workers and Node processes have different globals, so each is checked with its own. */
const PROJECTS = ['tsconfig.json', 'tsconfig.worker.json', 'tsconfig.node.json']

export async function checkTypes(/** @type {string[]} */ paths, projects = PROJECTS) {
  const faults = await Promise.all(projects.map((project) => checkProject(project, paths)))
  return [...new Set(faults.flat())]
}

async function checkProject(/** @type {string} */ project, /** @type {string[]} */ paths) {
  const faults = await compile(project)
  const own = faults.filter((fault) => {
    const file = /^(.+?\.[jt]sx?)\(\d+,\d+\): /.exec(fault)?.[1]
    return file === undefined || isWithin(file, paths)
  })
  if (own.length > 0 || faults.length === 0) return own
  // While one file anywhere does not parse, the compiler checks no types at all: its silence about ours means nothing.
  const unparsed = await compile(project, '--noCheck')
  return unparsed.length > 0 ? ['No types can be checked until this is mended:', ...unparsed] : []
}

async function compile(/** @type {string} */ project, /** @type {string[]} */ ...flags) {
  const { ok, output } = await runTool('tsc', ['-p', project, '--pretty', 'false', ...flags])
  // A fault starts at the margin with its file; indented lines continue it.
  return ok ? [] : output.split(/\n(?=\S)/)
}
