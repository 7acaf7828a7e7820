// Reads a canvas's blocks from outside. What can't be a canvas is refused; what is only unfinished passes.
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { isFilledText, isText } from '#packages/core/records/guards.ts'
import { isPlainRecord } from '#packages/core/records/isRecord.ts'
import {
  CANVAS_LIMITS,
  countRunes,
  isSource,
  pickedOf,
  promptNameOf,
  ROLE_OF_KIND,
  withPicked,
  type CanvasBlock,
  type CanvasKind,
} from './CanvasBlock.ts'
import {
  CONDITION_LIMITS,
  CONDITION_OPS,
  CONDITION_TIMEFRAMES,
  GROUP_OPS,
  OPERAND_LIMITS,
  RANK_UNIVERSES,
  type ConditionGroup,
  type ConditionLeaf,
  type ConditionNode,
  type ConditionOp,
  type FieldRef,
  type Operands,
} from './conditions.ts'
import { isGroup } from './conditionTree.ts'

/** A tree over its limits is stored too, since the user may be about to tidy it. It must only stay small to handle. */
const MOST_NODES = 3 * CONDITION_LIMITS.condLeaves
/**
 * Sixteen levels with the root as 1. Reading is recursive, so this also bounds the call stack.
 */
const DEEPEST = 4 * CONDITION_LIMITS.condDepth
const ID_LENGTH = 64
const TEXT_LENGTH = 200
const MOST_ARGS = 4

/** Returns undefined for what can't be a canvas. Members that no block has are dropped. */
export function readCanvasBlocks(value: unknown): CanvasBlock[] | undefined {
  // The length is checked before any block is read, so an overlong list costs nothing.
  if (!Array.isArray(value) || value.length > CANVAS_LIMITS.blocks) return undefined
  const blocks = value.map(readBlock)
  if (!blocks.every((block) => block !== undefined)) return undefined
  // A source may stand only at the front. A canvas without one, even an empty one, passes as
  // unfinished.
  const hasOneSource = blocks.every((block, index) => index === 0 || !isSource(block))
  const prompts = blocks.filter(({ kind }) => kind === 'prompt').length
  const uids = new Set(blocks.map(({ uid }) => uid))
  return hasOneSource && prompts <= CANVAS_LIMITS.prompts && uids.size === blocks.length ? blocks : undefined
}

/**
 * Builds a new block from the members it knows instead of passing the given one on, which is how
 * unknown members get dropped.
 */
function readBlock(value: unknown): CanvasBlock | undefined {
  if (!isPlainRecord(value) || !isId(value['uid'])) return undefined
  const kind = value['kind']
  // Own keys only, or an inherited name such as "constructor" would count as a kind.
  if (!isText(kind) || !Object.hasOwn(ROLE_OF_KIND, kind)) return undefined
  const params = readParams(kind as CanvasKind, value['params'])
  const prompt = value['prompt'] ?? ''
  if (!params || !isText(prompt) || countRunes(prompt) > CANVAS_LIMITS.promptRunes) return undefined
  const block: CanvasBlock = { uid: value['uid'], kind: kind as CanvasKind, params, prompt, gate: null }
  if (kind !== 'filter') return block
  // Tree and gate share one set, so an id can't occur in both, and its size is the number of nodes
  // read.
  const ids = new Set<string>()
  const where = value['where'] === undefined ? undefined : readNode(value['where'], 1, ids)
  const gate = Array.isArray(value['gate']) ? value['gate'].map((leaf) => readLeaf(leaf, ids)) : []
  // A tree may be absent, but one that is given must be readable and have a group at its root. A
  // gate that is no list counts as empty.
  const isWhole =
    gate.every((leaf) => leaf !== undefined) && (value['where'] === undefined || (where && isGroup(where)))
  // The total has to be checked at the end, because a single group can hold any number of leaves:
  // 120 nodes pass, 121 don't.
  if (!isWhole || ids.size > MOST_NODES) return undefined
  return { ...block, ...(where && { where: where as ConditionGroup }), gate: gate.length > 0 ? gate : null }
}

/** Reads a single tree, such as one that was made from a sentence. */
export function readConditionTree(value: unknown): ConditionGroup | undefined {
  // The ids are checked among themselves alone. They may equal those of a present tree until
  // combineConditions renews them.
  const ids = new Set<string>()
  const root = readNode(value, 1, ids)
  return root && isGroup(root) && ids.size <= MOST_NODES ? root : undefined
}

/** Undefined when one of them can't be what it stands for. */
function readParams(kind: CanvasKind, value: unknown): CanvasBlock['params'] | undefined {
  // Missing params count as empty, which suits the kinds that can be unfinished. A sort is still
  // refused then, for want of "keep".
  const given = isPlainRecord(value) ? value : {}
  switch (kind) {
    case 'group':
      return pickTexts(given, ['g'])
    case 'sector':
      return pickTexts(given, ['s'])
    case 'prompt': {
      const params = pickTexts(given, ['name', 'mode'])
      return countRunes(promptNameOf({ params })) <= CANVAS_LIMITS.promptName ? params : undefined
    }
    case 'pick': {
      const picked = pickedOf({ params: given })
      const isSound =
        picked.length <= CANVAS_LIMITS.picked && picked.every((stock) => Object.values(stock).every(isShort))
      return isSound ? withPicked(picked) : undefined
    }
    case 'sort': {
      // A sort without a field to sort by is unfinished and passes with null, while the number to
      // keep is required.
      const { by = null, keep } = given
      if (!isWholeWithin(keep, 1, CANVAS_LIMITS.keep)) return undefined
      if (by === null) return { by, keep }
      if (!isPlainRecord(by) || !isId(by['token'])) return undefined
      // Any order other than "asc" is read as "desc".
      return { by: { token: by['token'], order: by['order'] === 'asc' ? 'asc' : 'desc' }, keep }
    }
    case 'market':
    case 'filter':
      return {}
  }
}

function pickTexts(given: Record<string, unknown>, keys: string[]): Record<string, unknown> {
  // An unsuitable value is left out rather than refused, so the block merely looks unfinished.
  // Null is kept as it was written.
  const known = keys.filter((key) => given[key] === null || isShort(given[key]))
  return Object.fromEntries(known.map((key) => [key, given[key]]))
}

/** Adds the ids that it finds, and refuses one that occurs twice. */
function readNode(value: unknown, depth: number, ids: Set<string>): ConditionNode | undefined {
  if (!isPlainRecord(value)) return undefined
  // The presence of children alone tells a group from a condition, as in isGroup; a given type
  // isn't looked at.
  if (!('children' in value)) return readLeaf(value, ids)
  const { op, n, children, disabled } = value
  // Checked before the children are visited, so that a chain of 5000 groups ends at level 17 and
  // is refused on the way back up.
  const isSound = isOneOf(GROUP_OPS, op) && Array.isArray(children) && depth <= DEEPEST && ids.size <= MOST_NODES
  // Whether n exceeds the number of children doesn't matter here: checkConditionLimits reports
  // that to the user.
  if (!isSound || !(n === undefined || isWholeWithin(n, 1, MOST_NODES))) return undefined
  // Taken before the children are read, so a child that repeats its parent's id is the one
  // refused.
  const id = takeId(value['id'], ids)
  const nodes = children.map((child) => readNode(child, depth + 1, ids))
  if (!id || !nodes.every((node) => node !== undefined)) return undefined
  return { id, type: 'group', op, ...(n !== undefined && { n }), children: nodes, disabled: disabled === true }
}

/**
 * Checks the shape of each part, but not whether the operands suit the operator, so a half-edited
 * condition survives.
 */
function readLeaf(value: unknown, ids: Set<string>): ConditionLeaf | undefined {
  if (!isPlainRecord(value)) return undefined
  const { op, tfMode, tfK, role, disabled, label } = value
  const field = readFieldRef(value['field'])
  const operands = readOperands(value)
  const id = takeId(value['id'], ids)
  if (!id || !field || !operands || !isText(op) || !Object.hasOwn(CONDITION_OPS, op)) return undefined
  // Operands allow lists of up to 200 texts; keywords have the tighter limit of 40.
  const words = CONDITION_OPS[op as ConditionOp] === 'keywords' && Array.isArray(operands.value) ? operands.value : []
  if (words.length > OPERAND_LIMITS.keywords) return undefined
  // Mode and count are kept only for two or more timeframes. A count out of range falls back to 1:
  // with 1d and 1w, a tfK of 3 is read as 1.
  const timeframes = Array.isArray(field.tf) ? field.tf.length : 1
  return {
    id,
    field,
    op: op as ConditionOp,
    ...operands,
    ...(timeframes > 1 && { tfMode: tfMode === 'atLeast' ? 'atLeast' : 'all' }),
    ...(timeframes > 1 && tfMode === 'atLeast' && { tfK: isWholeWithin(tfK, 1, timeframes) ? tfK : 1 }),
    ...((role === 'column' || role === 'filter') && { role }),
    disabled: disabled === true,
    ...(isShort(label) && { label }),
  }
}

export function readFieldRef(value: unknown): FieldRef | undefined {
  if (!isPlainRecord(value) || !isId(value['id'])) return undefined
  const { id, args = [], tf } = value
  if (!Array.isArray(args) || args.length > MOST_ARGS || !args.every(isFiniteNumber)) return undefined
  // Absent and null both mean days, but are kept apart so that a canvas is read back as it was
  // written.
  if (tf === undefined) return { id, args }
  if (tf === null || isOneOf(CONDITION_TIMEFRAMES, tf)) return { id, args, tf }
  // A list of one is refused, as is one that names a timeframe twice; a single timeframe has to be
  // written as text.
  const isWindow = Array.isArray(tf) && tf.length > 1 && tf.every((one) => isOneOf(CONDITION_TIMEFRAMES, one))
  return isWindow && new Set(tf).size === tf.length ? { id, args, tf } : undefined
}

/**
 * The defaults replace only what is absent, so an operand that is left out reads as null.
 */
function readOperands({ value = null, range = null, rhs = null, rank = null, seq = null }: Record<string, unknown>) {
  const isValue =
    value === null ||
    isFiniteNumber(value) ||
    (Array.isArray(value) && value.length <= OPERAND_LIMITS.choices && value.every(isShort))
  // The order of the bounds is left open, so [9, 1] passes.
  const isRange = range === null || (Array.isArray(range) && range.length === 2 && range.every(isFiniteNumber))
  // Null means that the operand isn't set, undefined that it can't be read; only the latter
  // refuses the condition.
  const sides = rhs === null ? null : readRhs(rhs)
  const place = rank === null ? null : readRank(rank)
  const bars = isPlainRecord(seq) ? seq['n'] : null
  const isWindow = seq === null || isWholeWithin(bars, 1, OPERAND_LIMITS.bars)
  if (!isValue || !isRange || sides === undefined || place === undefined || !isWindow) return undefined
  // Made anew from the number of bars alone, whatever kind and k were given.
  const window = seq === null ? null : { kind: 'within', n: bars, k: null }
  return { value, range, rhs: sides, rank: place, seq: window } as Operands
}

function readRhs(value: unknown): Operands['rhs'] | undefined {
  if (!isPlainRecord(value)) return undefined
  const { mode, n, scale = 1, offset = 0 } = value
  if (!isFiniteNumber(scale) || !isFiniteNumber(offset)) return undefined
  if (mode === 'field') {
    // Absent and null alike mean that no field has been chosen yet.
    const field = value['field'] == null ? null : readFieldRef(value['field'])
    // A timeframe of the other field is dropped, since this side of a comparison has none.
    return field === undefined
      ? undefined
      : { mode, field: field && { id: field.id, args: field.args }, n: null, scale, offset }
  }
  // The field's own average or earlier value needs its bars, from 1 to 250.
  const isOwn = (mode === 'selfAvg' || mode === 'selfAgo') && isWholeWithin(n, 1, OPERAND_LIMITS.bars)
  return isOwn ? { mode, field: null, n, scale, offset } : undefined
}

function readRank(value: unknown): Operands['rank'] | undefined {
  if (!isPlainRecord(value) || !isOneOf(RANK_UNIVERSES, value['within'])) return undefined
  const { within, top = null, pct = null, isLast } = value
  // Either top or pct must be set, and not both. With neither, the last line refuses too, as null
  // is no finite number.
  if (pct === null && isWholeWithin(top, 1, OPERAND_LIMITS.top)) {
    return { within, top, pct, ...(isLast === true && { isLast }) }
  }
  return top === null && isFiniteNumber(pct) && pct >= 0 && pct <= 100 ? { within, top, pct } : undefined
}

/**
 * Claims the id as well as checking it, so it must be called once for each node.
 */
function takeId(value: unknown, ids: Set<string>): string | undefined {
  if (!isId(value) || ids.has(value)) return undefined
  ids.add(value)
  return value
}

function isId(value: unknown): value is string {
  return isFilledText(value) && value.length <= ID_LENGTH
}

/**
 * Empty text passes, unlike in an id, because a user may not have filled it in yet.
 */
function isShort(value: unknown): value is string {
  return isText(value) && value.length <= TEXT_LENGTH
}

function isWholeWithin(value: unknown, min: number, max: number): value is number {
  // Number.isInteger is false for text, NaN and fractions, so the casts behind it hold.
  return Number.isInteger(value) && (value as number) >= min && (value as number) <= max
}

function isOneOf<Choice extends string>(choices: readonly Choice[], value: unknown): value is Choice {
  return choices.includes(value as Choice)
}
