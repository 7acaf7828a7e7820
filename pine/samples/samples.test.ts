/*
 * Checks each sample script in two ways. The first test compares the printed result with the text
 * file of the same name. The second moves the script's indicators and look backs above their
 * statements and expects the same output as from the untouched tree, unless reading the script
 * gave a finding whose code starts with "skipped". Both take the chart and the options from
 * comment lines in the sample.
 */
import { expect, test } from 'vitest'
import { resolveImports } from '#pine/engine/resolveImports.ts'
import { PineInterpreter } from '#pine/interpreter/PineInterpreter.ts'
import { PineRun } from '#pine/interpreter/run/PineRun.ts'
import type { PineExecuteOptions } from '#pine/PineExecuteOptions.ts'
import { readScript } from '#pine/reading/readScript.ts'
import { registerAllPineStdlib } from '#pine/runtime/registry.ts'
import { executeIndicator } from '#pine/strategy/executeIndicator.ts'
import { executeStrategy } from '#pine/strategy/executeStrategy.ts'
import type { PineAst } from '#pine/syntax/PineAst.ts'
import { PineParser, readScriptDeclarationMeta } from '#pine/syntax/PineParser.ts'
import { moveToTop } from './moveToTop.testing.ts'
import { printResult } from './printResult.testing.ts'
import { runScript } from './runScript.testing.ts'
import { SAMPLE_CHARTS, type SampleChart } from './sampleCharts.testing.ts'

const files = import.meta.glob<string>('./*/*.{pine,txt}', { query: '?raw', import: 'default', eager: true })

const samples = Object.keys(files)
  .filter((path) => path.endsWith('.pine') && !path.startsWith('./libraries/'))
  .map((path) => path.slice('./'.length, -'.pine'.length))

/**
 * A line such as `// chart: hours` picks the chart; without one it is `days`. The JSON after `//
 * options:` is spread last, so its keys replace those set here.
 */
function readSample(name: string) {
  const source = files[`./${name}.pine`]!
  const setting = (key: string) => new RegExp(`^// ${key}: (.+)$`, 'm').exec(source)?.[1]
  const chart: SampleChart = SAMPLE_CHARTS[(setting('chart') ?? 'days') as keyof typeof SAMPLE_CHARTS]
  const options: PineExecuteOptions = {
    resolveImport: (path) => files[`./libraries/${path}.pine`],
    inputOverrides: new Map(Object.entries(JSON.parse(setting('inputs') ?? '{}'))),
    ...JSON.parse(setting('options') ?? '{}'),
  }
  // The cast lets a misspelt chart name through as undefined, so the test stops here, before the
  // chart is used.
  expect(chart).toBeDefined()
  return { source, chart, options }
}

test.each(samples)('%s', (name) => {
  const { source, chart, options } = readSample(name)
  expect(printResult(runScript(source, options, chart)).join('\n')).toBe(files[`./${name}.txt`]?.trimEnd())
})

test.each(samples)('%s misses no bar, or a finding names the line', (name) => {
  const { source, chart, options } = readSample(name)
  const parse = (text: string) => new PineParser().parse(text)
  const program = parse(source)
  const findings = readScript(resolveImports(program, options.resolveImport, parse).module).findings
  // Each call makes its own run and interpreter, and resolves the imports for the tree it is
  // given.
  const run = (tree: PineAst) => {
    const run = new PineRun(chart.bars, { ...chart.options, ...options }, tree.version, () => 0)
    const { module } = resolveImports(tree, options.resolveImport, parse)
    const drive = readScriptDeclarationMeta(tree).kind === 'strategy' ? executeStrategy : executeIndicator
    const lines = printResult(drive(new PineInterpreter(run, module, registerAllPineStdlib())))
    // Advice quotes the script, where the names now differ.
    return lines.filter((line) => !line.startsWith('warn'))
  }
  // An indicator in a branch not taken misses that bar, so moving it out can change its values.
  // Where a finding already says so, the two outputs may differ.
  if (!findings.some(({ code }) => code.startsWith('skipped'))) expect(run(moveToTop(program))).toEqual(run(program))
})
