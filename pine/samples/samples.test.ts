import { expect, test } from 'vitest'
import type { PineExecuteOptions } from '#pine/PineExecuteOptions.ts'
import { printResult } from './printResult.testing.ts'
import { runScript } from './runScript.testing.ts'
import { SAMPLE_CHARTS } from './sampleCharts.testing.ts'

const files = import.meta.glob<string>('./*/*.{pine,txt}', { query: '?raw', import: 'default', eager: true })

const samples = Object.keys(files)
  .filter((path) => path.endsWith('.pine') && !path.startsWith('./libraries/'))
  .map((path) => path.slice('./'.length, -'.pine'.length))

test.each(samples)('%s', (name) => {
  const source = files[`./${name}.pine`]!
  const setting = (key: string) => new RegExp(`^// ${key}: (.+)$`, 'm').exec(source)?.[1]
  const chart = SAMPLE_CHARTS[(setting('chart') ?? 'days') as keyof typeof SAMPLE_CHARTS]
  const options: PineExecuteOptions = {
    resolveImport: (path) => files[`./libraries/${path}.pine`],
    inputOverrides: new Map(Object.entries(JSON.parse(setting('inputs') ?? '{}'))),
    ...JSON.parse(setting('options') ?? '{}'),
  }
  expect(chart).toBeDefined()
  expect(printResult(runScript(source, options, chart)).join('\n')).toBe(files[`./${name}.txt`]?.trimEnd())
})
