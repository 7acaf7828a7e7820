// A canvas is a line of blocks: one source that says which stocks enter, then filters, sorts and prompts.
import { clamp } from '#packages/core/math/clamp.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { isPlainRecord } from '#packages/core/records/isRecord.ts'
import { isText } from '#packages/core/records/guards.ts'
import type { ConditionGroup, ConditionLeaf } from './conditions.ts'

export type CanvasRole = 'scope' | 'shot' | 'filter' | 'sort' | 'prompt'

/** The role decides where a block may stand, and how it is edited. */
export const ROLE_OF_KIND = {
  group: 'scope',
  market: 'scope',
  sector: 'scope',
  pick: 'shot',
  filter: 'filter',
  sort: 'sort',
  prompt: 'prompt',
} as const satisfies Record<string, CanvasRole>
export type CanvasKind = keyof typeof ROLE_OF_KIND

export const CANVAS_LIMITS = {
  blocks: 12,
  prompts: 4,
  /** In characters of Unicode, as all texts here. */
  promptRunes: 2000,
  promptName: 40,
  name: 60,
  picked: 300,
  keep: 300,
} as const

/** A page's or a preset's canvas before it is stored. */
export interface CanvasDraft {
  name: string
  blocks: CanvasBlock[]
}

export interface CanvasBlock {
  /** Steps of a run and problems refer to it. */
  uid: string
  kind: CanvasKind
  /** Read them with the functions below. */
  params: Record<string, unknown>
  /** The text of a prompt block. */
  prompt: string
  /** The conditions of a filter. */
  where?: ConditionGroup | undefined
  /** What the market itself must fulfil before any stock passes a filter. */
  gate: ConditionLeaf[] | null
}

export type PromptMode = 'answer' | 'filter'

export interface PickedStock {
  instrumentId: string
  code: string
  name: string
}

export interface SortSpec {
  key: SortKey | null
  /** How many stocks remain. */
  keep: number
}

export interface SortKey {
  /** A field of the catalogue, from `sortTokenOf`. */
  token: string
  order: 'asc' | 'desc'
}

const USUAL_KEEP = 10

/** What a new block of a role is at first. */
const FIRST_KINDS: Record<CanvasRole, CanvasKind> = {
  scope: 'group',
  shot: 'pick',
  filter: 'filter',
  sort: 'sort',
  prompt: 'prompt',
}

export function roleOf({ kind }: Pick<CanvasBlock, 'kind'>): CanvasRole {
  return ROLE_OF_KIND[kind]
}

export function isSource(block: Pick<CanvasBlock, 'kind'> | undefined): boolean {
  const role = block && roleOf(block)
  return role === 'scope' || role === 'shot'
}

/** "withHold" for the holdings and all watched stocks, "hold", "all" for all groups, or the id of a group. */
export function groupOf({ params }: Pick<CanvasBlock, 'params'>): string {
  return textOf(params['g']) || 'withHold'
}

/** Empty until a sector is chosen. */
export function sectorOf({ params }: Pick<CanvasBlock, 'params'>): string {
  return textOf(params['s'])
}

export function pickedOf({ params }: Pick<CanvasBlock, 'params'>): PickedStock[] {
  return Array.isArray(params['symbols']) ? params['symbols'].filter(isPickedStock) : []
}

export function withPicked(stocks: readonly PickedStock[]): CanvasBlock['params'] {
  return { symbols: stocks.map(({ instrumentId, code, name }) => ({ instrumentId, code, name })) }
}

export function promptModeOf({ params }: Pick<CanvasBlock, 'params'>): PromptMode {
  return params['mode'] === 'filter' ? 'filter' : 'answer'
}

/** Empty when the user has given none. */
export function promptNameOf({ params }: Pick<CanvasBlock, 'params'>): string {
  return textOf(params['name']).trim()
}

export function sortSpecOf({ params }: Pick<CanvasBlock, 'params'>): SortSpec {
  const { by, keep } = params
  const key =
    isPlainRecord(by) && isText(by['token']) && by['token']
      ? { token: by['token'], order: by['order'] === 'asc' ? ('asc' as const) : ('desc' as const) }
      : null
  return { key, keep: isFiniteNumber(keep) ? keep : USUAL_KEEP }
}

export function paramsOfSort({ key, keep }: SortSpec): CanvasBlock['params'] {
  return { by: key, keep }
}

/** Such as "pctChg", or "ma:20" for a field with a parameter. */
export function sortTokenOf(fieldId: string, number?: number | null): string {
  return isFiniteNumber(number) ? `${fieldId}:${number}` : fieldId
}

export function readSortToken(token: string): { fieldId: string; number: number | null } {
  const [fieldId = '', number] = token.split(':')
  return { fieldId, number: number && isFiniteNumber(Number(number)) ? Number(number) : null }
}

/** How many characters a text has for the limits, which count an emoji of one code point as one. */
export function countRunes(text: string): number {
  return Array.from(text).length
}

export interface BlockLimits {
  blocks: number
  prompts: number
}

export function canAddRole(limits: BlockLimits, blocks: readonly CanvasBlock[], role: CanvasRole): boolean {
  if (blocks.length >= limits.blocks) return false
  return role !== 'prompt' || blocks.filter(({ kind }) => kind === 'prompt').length < limits.prompts
}

/** A new source takes the place of the present one. Nothing else can stand before it. */
export function insertBlock(
  { limits }: { limits: BlockLimits },
  blocks: readonly CanvasBlock[],
  role: CanvasRole,
  at: number | null,
): { blocks: CanvasBlock[]; uid: string } | null {
  if (!canAddRole(limits, blocks, role)) return null
  const block = newBlock(blocks, FIRST_KINDS[role])
  const sources = isSource(blocks[0]) ? 1 : 0
  if (isSource(block)) return { blocks: [block, ...blocks.slice(sources)], uid: block.uid }
  const index = clamp(at ?? blocks.length, sources, blocks.length)
  return { blocks: blocks.toSpliced(index, 0, block), uid: block.uid }
}

/** Two devices that add a block at the same time must not give theirs one uid, hence the random part. */
export function newBlock(blocks: readonly CanvasBlock[], kind: CanvasKind, params = firstParamsOf(kind)): CanvasBlock {
  const used = new Set(blocks.map(({ uid }) => uid))
  let uid: string
  do uid = `${kind}-${crypto.randomUUID().slice(0, 8)}`
  while (used.has(uid))
  return { uid, kind, params, prompt: '', gate: null }
}

/** What keeps a canvas from running. */
export interface CanvasGap {
  reason: 'promptBlank' | 'shotBlank' | 'noPrompt'
  uid: string | null
}

export function findCanvasGap(blocks: readonly CanvasBlock[]): CanvasGap | null {
  const prompts = blocks.filter(({ kind }) => kind === 'prompt')
  const blank = prompts.find(({ prompt }) => prompt.trim() === '')
  if (blank) return { reason: 'promptBlank', uid: blank.uid }
  const empty = blocks.find((block) => block.kind === 'pick' && pickedOf(block).length === 0)
  if (empty) return { reason: 'shotBlank', uid: empty.uid }
  return prompts.length === 0 ? { reason: 'noPrompt', uid: null } : null
}

function firstParamsOf(kind: CanvasKind): CanvasBlock['params'] {
  switch (kind) {
    case 'group':
      return { g: 'withHold' }
    case 'pick':
      return withPicked([])
    case 'sort':
      return paramsOfSort({ key: null, keep: USUAL_KEEP })
    case 'prompt':
      return { mode: 'answer' }
    default:
      return {}
  }
}

function textOf(value: unknown): string {
  return isText(value) ? value : ''
}

function isPickedStock(value: unknown): value is PickedStock {
  return isPlainRecord(value) && [value['instrumentId'], value['code'], value['name']].every(isText)
}
