/*
 * Has a language model turn a sentence into a tree of conditions, and keeps of its answer only
 * what the catalogue of fields knows. `compileByModel` sends the form and the list of fields as
 * rules, cuts the JSON out of the reply and gives its conditions to `readNode`, which walks the
 * groups and leaves each condition to `readLeaf` and `readOperands`. One `Reading` goes along on
 * that walk: it numbers the nodes and gathers the words of conditions that had to be dropped. The
 * finished tree must still pass `readConditionTree`.
 */
import { askOnce } from '#local-services/operations/agent/model/askOnce.ts'
import type { Agent } from '#local-services/operations/agent/Agent.ts'
import {
  findCanvasField,
  isMarketField,
  parametersOf,
} from '#local-services/operations/canvases/catalogue/canvasFields.ts'
import { describeCatalog } from '#local-services/operations/canvases/catalogue/describeCatalog.ts'
import {
  CONDITION_LIMITS,
  CONDITION_OPS,
  resetOperands,
  type ConditionGroup,
  type ConditionNode,
  type Operands,
} from '#packages/core/canvas/conditions.ts'
import { EMPTY_ROOT } from '#packages/core/canvas/conditionTree.ts'
import { readConditionTree } from '#packages/core/canvas/readCanvasBlocks.ts'
import type { CompiledFilter } from '#packages/core/canvas/ReviewCanvas.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { isText } from '#packages/core/records/guards.ts'
import { isPlainRecord } from '#packages/core/records/isRecord.ts'
import { parseJson } from '#packages/core/records/parseJson.ts'

/**
 * The keys named here are the ones that `readNode`, `readLeaf` and `readOperands` pick out, so
 * neither side can change alone. "words" is what lets a refused condition be told to the user. The
 * last paragraph speaks of "these fields" because `fieldList` is appended right behind it.
 */
const FORM = `Turn the user's sentence into conditions on stocks. Answer with JSON alone:
{"conditions": NODE, "unmatched": ["a part of the sentence that no field answers to", ...]}

A NODE is a group, {"op": "all" | "any" | "not", "children": [NODE, ...]}, or a condition:
{"field": "ID", "args": [numbers], "op": "OP", "value": ..., "words": "the part of the sentence that it stands for"}
- "gt", "gte", "lt", "lte" take a number as "value", or in its place one of:
  "than": {"field": "ID", "args": [numbers], "scale": 1} for another field,
  "ownAverage": a number of days, with "scale", for the field's own average,
  "top": a count, or "percentile": 0 to 100, for the place in the whole market ("lte" with "top", "gte" with "percentile" for the highest).
- "between" and "outside" take "range": [low, high].
- "crossUp" and "crossDown" take "value" or "than", and "within": a number of days.
- The operators of names take a list of the given names. "withinPast" and "withinNext" take a number of days. "isTrue" and "isFalse" take nothing.

Use only these fields. Never guess: what none of them tells goes into "unmatched".`

interface Reading {
  /**
   * Begins with what the model itself reports, and `readLeaf` pushes onto the same array.
   */
  unmatched: string[]
  /**
   * One counter serves every prefix. Children are read before their group gets its id, so two
   * conditions in a group become c1, c2 and g3.
   */
  newId: (prefix: string) => string
}

/** Undefined when nothing of the answer can be read. */
export async function compileByModel(
  agent: Agent,
  { modelId, sentence, signal }: { modelId: string; sentence: string; signal: AbortSignal },
): Promise<CompiledFilter | undefined> {
  const rules = `${FORM}\n\n${fieldList()}`
  const written = await askOnce(await agent.models.openServer(), { model: modelId, rules, text: sentence, signal })
  // Cutting from the first brace to the last drops prose or a code fence around the object.
  // Without braces this comes to `slice(-1, 0)`, an empty text.
  const answer = parseJson(written.slice(written.indexOf('{'), written.lastIndexOf('}') + 1))
  if (!isPlainRecord(answer)) return undefined
  const said = Array.isArray(answer['unmatched']) ? answer['unmatched'].filter(isText) : []
  let count = 0
  const reading: Reading = { unmatched: said, newId: (prefix) => `${prefix}${++count}` }
  const node = readNode(answer['conditions'], reading, 1)
  // A group becomes the root itself, whatever its operator, while a lone condition is wrapped in
  // one. When no condition could be read, the root stays empty and `unmatched` can still tell why.
  const root = !node ? EMPTY_ROOT : 'children' in node ? node : { ...EMPTY_ROOT, children: [node] }
  // The same check that a stored tree has to pass.
  const checked = readConditionTree({ ...root, id: EMPTY_ROOT.id })
  // The model may report words that `readLeaf` has pushed as well, so duplicates are removed.
  return checked && { root: checked, unmatched: [...new Set(reading.unmatched)] }
}

function fieldList(): string {
  const { fields } = describeCatalog('en')
  return fields
    .filter(({ marketLevel }) => !marketLevel)
    .map(({ id, name, unit, ops, params, states, options }) => {
      // The value comes first because `readOperands` accepts only values; a differing label in
      // brackets just tells the model what it means.
      const names = [...states, ...options].map(({ value, label }) => (value === label ? value : `${value} (${label})`))
      const facts = [
        unit && `in ${unit}`,
        params.length > 0 && `args: ${params.map((param) => `${param.label} ${param.default}`).join(', ')}`,
        `ops: ${ops.join(' ')}`,
        names.length > 0 && `names: ${names.join(', ')}`,
      ]
      return `${id}: ${name}; ${facts.filter(Boolean).join('; ')}`
    })
    .join('\n')
}

function readNode(value: unknown, reading: Reading, depth: number): ConditionNode | undefined {
  if (!isPlainRecord(value) || depth > CONDITION_LIMITS.condDepth) return undefined
  const { children, op } = value
  // Whatever has no list of children is taken for a condition, even when its operator is "all".
  if (!Array.isArray(children)) return readLeaf(value, reading)
  // An unreadable child disappears and its siblings stay.
  const nodes = children.flatMap((child) => readNode(child, reading, depth + 1) ?? [])
  const joint: ConditionGroup['op'] = op === 'any' || op === 'not' ? op : 'all'
  // A group that has lost all its children is dropped too, so the level above never holds an empty
  // one.
  return nodes.length > 0 ? { ...EMPTY_ROOT, id: reading.newId('g'), op: joint, children: nodes } : undefined
}

/** What doesn't fit the catalogue is told in the sentence's own words. */
function readLeaf(value: Record<string, unknown>, { unmatched, newId }: Reading): ConditionNode | undefined {
  const { op, words } = value
  const id = String(value['field'])
  const field = findCanvasField(id)
  const described = describeCatalog('en').fields.find((one) => one.id === id)
  // Searching the field's own operators both checks the model's word and gives it its type. Fields
  // of the whole market are refused here, though the list doesn't offer them.
  const known = field && !isMarketField(field) ? described?.ops.find((own) => own === op) : undefined
  const operands = known && described && readOperands(value, known, [...described.states, ...described.options])
  if (!field || !known || !operands) {
    if (isText(words) && words) unmatched.push(words)
    return undefined
  }
  const args = parametersOf(field, { args: numbersIn(value['args']) })
  // The order of the spreads matters: `resetOperands` sets the operands to their defaults for this
  // operator, then those that were read replace them.
  return {
    id: newId('c'),
    field: { id, args },
    op: known,
    ...resetOperands(undefined, known),
    ...operands,
    disabled: false,
  }
}

/**
 * Undefined refuses the condition, while an empty object accepts it without operands. Among the
 * forms of a comparison the first that fits wins: "than", "ownAverage", "top", "percentile", then
 * the plain value.
 */
function readOperands(
  given: Record<string, unknown>,
  op: keyof typeof CONDITION_OPS,
  names: readonly { value: string }[],
): Partial<Operands> | undefined {
  const { value, than, ownAverage, top, percentile, range, within } = given
  const kind = CONDITION_OPS[op]
  const scale = isFiniteNumber(given['scale']) ? given['scale'] : 1
  switch (kind) {
    case 'comparison':
    case 'cross': {
      // Days are rounded and kept within 1 to 250: 2.6 becomes 3, 0 becomes 1 and 400 becomes 250.
      // Without a number it is 3.
      const bars = Math.min(250, Math.max(1, Math.round(isFiniteNumber(within) ? within : 3)))
      const seq = kind === 'cross' ? ({ kind: 'within', n: bars, k: null } as const) : null
      if (isPlainRecord(than)) {
        const other = findCanvasField(String(than['field']))
        // Only a field that holds a number or a percentage can stand on the other side.
        if (!other || isMarketField(other) || (other.kind !== 'number' && other.kind !== 'percent')) return undefined
        const field = { id: other.id, args: parametersOf(other, { args: numbersIn(than['args']) }) }
        const own = isFiniteNumber(than['scale']) ? than['scale'] : 1
        return { value: null, rhs: { mode: 'field', field, n: null, scale: own, offset: 0 }, seq }
      }
      if (isFiniteNumber(ownAverage) && kind === 'comparison') {
        const n = Math.min(250, Math.max(1, Math.round(ownAverage)))
        return { value: null, rhs: { mode: 'selfAvg', field: null, n, scale, offset: 0 } }
      }
      if (isFiniteNumber(top) && kind === 'comparison') {
        return { value: null, rank: { within: 'market', top: Math.min(500, Math.max(1, Math.round(top))), pct: null } }
      }
      if (isFiniteNumber(percentile) && kind === 'comparison') {
        return { value: null, rank: { within: 'market', top: null, pct: Math.min(100, Math.max(0, percentile)) } }
      }
      return isFiniteNumber(value) ? { value, seq } : undefined
    }
    case 'range': {
      // Entries that aren't numbers are dropped first, so `[null, 5]` has no second bound and is
      // refused.
      const [low, high] = numbersIn(range)
      return low === undefined || high === undefined ? undefined : { value: null, range: [low, high] }
    }
    case 'choices':
    case 'states': {
      // `flat` lets a single name pass as well as a list. Unknown names are dropped, and the
      // condition survives as long as one known name is left.
      const chosen = [value].flat().filter((name) => names.some((known) => known.value === name)) as string[]
      return chosen.length > 0 ? { value: chosen } : undefined
    }
    case 'keywords': {
      const wanted = [value].flat().filter(isText)
      return wanted.length > 0 ? { value: wanted } : undefined
    }
    case 'days':
      return isFiniteNumber(value) ? { value: Math.min(250, Math.max(1, Math.round(value))) } : undefined
    case 'flag':
      // "isTrue" and "isFalse" need nothing, and the empty object is truthy, so `readLeaf` keeps
      // the condition.
      return {}
  }
}

function numbersIn(value: unknown): number[] {
  return Array.isArray(value) ? value.filter(isFiniteNumber) : []
}
