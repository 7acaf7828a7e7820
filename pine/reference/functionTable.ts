// The one description of the script engine's functions. Completion, hover, signature help and the downloadable
// reference all read it. A row of the files beside this one is
//
//     name(required, optional?, with=default, *, byNameOnly?) result | Chinese | English
//
// A name without parentheses is a variable. A parameter's type and meaning come from `parameters.ts`, unless the row
// gives a type as `name:type`.
import { CHART_ROWS } from './chartRows.ts'
import { COLLECTION_ROWS } from './collectionRows.ts'
import { PARAMETERS } from './parameters.ts'
import { SERIES_ROWS } from './seriesRows.ts'
import { TRADING_ROWS } from './tradingRows.ts'

export type DocLanguage = 'zh' | 'en'
export type DocText = Record<DocLanguage, string>

interface PineParameterDoc {
  name: string
  type: string
  optional: boolean
  /** It cannot be given by position. */
  isNameOnly: boolean
  defaultValue?: string
  description?: DocText
}

export interface PineFunctionDoc {
  name: string
  /** The namespace, which is empty for a bare name. */
  module: string
  signature: string
  description: DocText
  params: PineParameterDoc[]
  returns: string
  isVariable: boolean
}

const ROW = /^(?<name>[\w.]+)(?:\((?<params>.*?)\))? (?<returns>.+?) \| (?<zh>.+?) \| (?<en>.+)$/
const PARAMETER = /^(?<name>\w+|…)(?::(?<type>[^?=]+))?(?<mark>\?|=(?<defaultValue>.+))?$/

export const PINE_FUNCTIONS: readonly PineFunctionDoc[] = [CHART_ROWS, SERIES_ROWS, COLLECTION_ROWS, TRADING_ROWS]
  .flatMap((rows) => rows.split('\n'))
  .filter(Boolean)
  .map(readRow)

export const FUNCTIONS_BY_MODULE: ReadonlyMap<string, PineFunctionDoc[]> = new Map(
  [...new Set(PINE_FUNCTIONS.map((doc) => doc.module))].map((module) => [
    module,
    PINE_FUNCTIONS.filter((doc) => doc.module === module),
  ]),
)

const BY_NAME = new Map(PINE_FUNCTIONS.map((doc) => [doc.name, doc]))
/** Of two functions with one short name, the first keeps it. */
const BY_SHORT_NAME = new Map(PINE_FUNCTIONS.toReversed().map((doc) => [shortNameOf(doc), doc]))

/** A bare word also finds the function that has it as its short name, as "sma" finds "ta.sma". */
export function findPineFunction(name: string): PineFunctionDoc | undefined {
  return BY_NAME.get(name) ?? BY_SHORT_NAME.get(name)
}

export function shortNameOf({ name, module }: PineFunctionDoc): string {
  return module ? name.slice(module.length + 1) : name
}

function readRow(row: string): PineFunctionDoc {
  const { name = '', params: list, returns = '', zh = '', en = '' } = ROW.exec(row)!.groups!
  const written = list ? list.split(', ') : []
  const nameOnlyFrom = written.includes('*') ? written.indexOf('*') : Infinity
  const params = written.filter((text) => text !== '*').map((text, index) => readParameter(text, index >= nameOnlyFrom))
  const shown = params.map(({ name, optional, isNameOnly }) => name + (isNameOnly ? '=' : optional ? '?' : ''))
  return {
    name,
    module: name.includes('.') ? name.slice(0, name.indexOf('.')) : '',
    signature: `${name}${list === undefined ? '' : `(${shown.join(', ')})`} → ${returns}`,
    description: { zh, en },
    params,
    returns,
    isVariable: list === undefined,
  }
}

function readParameter(text: string, isNameOnly: boolean): PineParameterDoc {
  const { name = '', type, mark, defaultValue } = PARAMETER.exec(text)!.groups!
  const [usualType = 'float', zh, en] = PARAMETERS[name] ?? []
  const description = zh && en ? { zh, en } : undefined
  return {
    name,
    type: type ?? usualType,
    optional: !!mark || isNameOnly || name === '…',
    isNameOnly,
    defaultValue,
    description,
  }
}
