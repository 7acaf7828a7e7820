/*
 * Tests the two stages that a rich part of an answer passes. `isValidAnswerBlock` checks the frame
 * around it, and `parseAnswerSurface` turns the flat list of components and their data into a
 * tree, or returns undefined if it refuses them. The cases for the second stage first vary the
 * shape of the tree with the sample's data, then the data under a single root component.
 */
import { expect, test } from 'vitest'
import { sampleBlock, sampleSurface } from '#packages/core/agent/samples.testing.ts'
import { isValidAnswerBlock } from './AnswerBlock.ts'
import { parseAnswerSurface, type SurfaceComponent } from './parseAnswerSurface.ts'

// The seventh id comes with its matching slot, so the id alone is at fault. An emoji takes two
// units of a JavaScript string: 40 of them have a `length` of 80 and still pass, so the limit
// counts characters and not units.
test.each<[string, object, boolean]>([
  ['as the service makes it', {}, true],
  ['with a seventh id', { id: 'b7', slot: '[[block:b7]]' }, false],
  ['in the place of another', { slot: '[[block:b2]]' }, false],
  ['with a title of 40 emoji', { title: '📈'.repeat(40) }, true],
  ['with a title of 41', { title: '📈'.repeat(41) }, false],
  ['without a source', { sources: [] }, false],
])('a block %s', (_name, changes, isValid) => {
  expect(isValidAnswerBlock({ ...sampleBlock(), ...changes })).toBe(isValid)
})

// In the tree a child's id has given way to the child itself, and the path to the data to the
// data, under the name of its member.
test('a surface becomes a tree that holds its data', () => {
  const surface = sampleSurface()
  const table = {
    id: 'rows',
    component: 'DataTable',
    table: surface.dataModel.table,
    sortable: true,
    rowAction: 'none',
  }
  expect(parseAnswerSurface(surface)).toEqual({ id: 'root', component: 'Column', children: [table] })
})

const notice = (id: string) => ({ id, component: 'Notice', code: 'not_level2' }) as const
const column = (id: string, ...children: string[]) => ({ id, component: 'Column', children }) as const

// Each component but the root needs exactly one parent. The ring of "b" and "c" gives both a
// parent, but no way leads there from the root, so counting parents alone wouldn't find it.
// "constructor" is a name that plain objects inherit, so a careless lookup of the kind would find
// something.
test.each<[string, SurfaceComponent[], boolean]>([
  ['three levels below the root', [column('root', 'a'), column('a', 'b'), column('b', 'c'), notice('c')], true],
  ['a fourth level', [column('root', 'a'), column('a', 'b'), column('b', 'c'), column('c', 'd'), notice('d')], false],
  ['a component in two places', [column('root', 'a', 'b'), column('a', 'c'), column('b', 'c'), notice('c')], false],
  ['a component in no place', [column('root', 'a'), notice('a'), notice('b')], false],
  ['a ring beside the tree', [column('root', 'a'), notice('a'), column('b', 'c'), column('c', 'b')], false],
  ['the root inside itself', [column('root', 'a'), column('a', 'root')], false],
  ['a component of an unknown kind', [{ id: 'root', component: 'constructor' as 'Notice' }], false],
  [
    'a table that reads the quote',
    [{ id: 'root', component: 'DataTable', data: { path: '/quote' }, sortable: true, rowAction: 'none' }],
    false,
  ],
])('a surface with %s', (_name, components, isValid) => {
  expect(parseAnswerSurface({ ...sampleSurface(), components }) !== undefined).toBe(isValid)
})

/**
 * The parts below are about as small as the checks allow. Each case adds or spoils one thing.
 */
const { table } = sampleSurface().dataModel
const bound = { value: 1, evidenceId: 'ref-1', field: 'close' }
const format = { style: 'price' }
const series = { name: 'a', role: 'value', format }
const overlay = { lines: [], zones: [], marks: [], labels: [], paths: [] }
const bars = [{ time: 1, open: 1, high: 1, low: 1, close: 1, volume: null }]
const kline = { instrumentId: 'i', name: '', period: '1d', adjust: 'none', evidenceId: '', bars, series: [], overlay }

// The first object is the data that the component reads, the second is put beside it in the data
// model. Lists that belong together must have the same length: [1, null] fits two dates, because
// null keeps its place, and [1] doesn't.
test.each<[string, SurfaceComponent['component'], object, object, boolean]>([
  ['a table without rows', 'DataTable', { table: { ...table!, rows: [], instruments: [], rowsTotal: 0 } }, {}, true],
  ['a table that names too few instruments', 'DataTable', { table: { ...table!, instruments: [] } }, {}, false],
  [
    'a table sorted by a column it lacks',
    'DataTable',
    { table: { ...table!, defaultSort: { column: 'x', desc: true } } },
    {},
    false,
  ],
  [
    'a chart',
    'SeriesChart',
    { chart: { x: { kind: 'date', values: ['a', 'b'] }, series: [{ ...series, values: [1, null] }] } },
    {},
    true,
  ],
  [
    'a chart that lacks a value',
    'SeriesChart',
    { chart: { x: { kind: 'date', values: ['a', 'b'] }, series: [{ ...series, values: [1] }] } },
    {},
    false,
  ],
  ['bars without any overlay', 'KlineOverlay', { kline }, {}, true],
  [
    'bars whose overlay lacks a list',
    'KlineOverlay',
    { kline: { ...kline, overlay: { ...overlay, paths: undefined } } },
    {},
    false,
  ],
  ['a grid', 'MetricGrid', { metrics: { metrics: [{ label: 'a', value: bound, format }] } }, {}, true],
  [
    'data that the page does not know',
    'MetricGrid',
    { metrics: { metrics: [{ label: 'a', value: bound, format }] } },
    { notes: [] },
    false,
  ],
])('%s', (_name, component, data, more, isValid) => {
  // `data` has a single member, whose name becomes the path: { kline } is read from "/kline".
  const [name] = Object.keys(data)
  const members = { sortable: false, rowAction: 'none', kind: 'line' }
  const components = [{ id: 'root', component, data: { path: `/${name}` }, ...members }]
  // `more` adds a member that no component points to. An unknown one is enough to refuse the whole
  // surface.
  expect(parseAnswerSurface({ ...sampleSurface(), components, dataModel: { ...data, ...more } }) !== undefined).toBe(
    isValid,
  )
})
