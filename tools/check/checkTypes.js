import { runTool } from '#tools/runTool.js'
import { isWithin } from '#tools/sources.js'

/** Pages, workers and Node processes have different globals, so each is checked with its own. */
const PROJECTS = ['tsconfig.json', 'tsconfig.worker.json', 'tsconfig.node.json']

export async function checkTypes(/** @type {string[]} */ paths) {
  const runs = await Promise.all(PROJECTS.map((project) => runTool('tsc', ['-p', project, '--pretty', 'false'])))
  // A fault starts at the margin with its file; indented lines continue it.
  const faults = new Set(runs.flatMap(({ ok, output }) => (ok ? [] : output.split(/\n(?=\S)/))))
  return [...faults].filter((fault) => {
    const file = /^(.+?)\(\d+,\d+\): /.exec(fault)?.[1]
    return file === undefined || isWithin(file, paths)
  })
}
