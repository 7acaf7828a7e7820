// The blocks of a canvas in words, wherever they are named: on cards, in runs and in results.
import type { Translate } from '#app/i18n/i18n.ts'
import {
  findCanvasGap,
  groupOf,
  pickedOf,
  promptModeOf,
  promptNameOf,
  readSortToken,
  roleOf,
  sectorOf,
  sortSpecOf,
  type CanvasBlock,
  type CanvasRole,
} from '#packages/core/canvas/CanvasBlock.ts'
import { isFiltering, leavesOf } from '#packages/core/canvas/conditionTree.ts'
import type { FieldCatalog } from '#packages/core/canvas/FieldCatalog.ts'
import type { BlockDefinition, ReviewCanvasLibrary } from '#packages/core/canvas/ReviewCanvas.ts'
import { conditionTreeText, fieldName } from './conditionText.ts'

/** The other conditions of a filter are only counted on its card. */
const CONDITIONS_IN_LINE = 2

/** What keeps the canvas from running, and the block to show for it. */
export interface RunBlocker {
  /**
   * Carried over from the gap unchanged, so null leaves a text to show but no block to point at.
   */
  uid: string | null
  text: string
}

/**
 * The || is deliberate: an empty prompt name falls through to the role's label, where ?? would
 * show an empty name.
 */
export function blockName(t: Translate, block: CanvasBlock): string {
  return (block.kind === 'prompt' && promptNameOf(block)) || roleName(t, roleOf(block))
}

/** A list of chosen stocks is a source like the others. */
export function roleName(t: Translate, role: CanvasRole): string {
  return t(`aiCanvasEdit.role.${shownRole(role)}.label`)
}

export function roleHint(t: Translate, role: CanvasRole): string {
  return t(`aiCanvasEdit.role.${shownRole(role)}.hint`)
}

/**
 * Puts the gap that findCanvasGap reports into words. Null means that it found none.
 */
export function canvasRunBlocker(
  t: Translate,
  _library: ReviewCanvasLibrary,
  blocks: readonly CanvasBlock[],
): RunBlocker | null {
  const gap = findCanvasGap(blocks)
  if (!gap) return null
  const block = blocks.find(({ uid }) => uid === gap.uid)
  // The uid may be null or match no block. The text is then built with an empty name instead of
  // failing.
  return { uid: gap.uid, text: t(`aiCanvasEdit.problem.${gap.reason}`, { name: block ? blockName(t, block) : '' }) }
}

/** Which stocks a source lets in. */
export function scopeLine(
  t: Translate,
  library: Pick<ReviewCanvasLibrary, 'sectors'> | undefined,
  definition: BlockDefinition | undefined,
  block: CanvasBlock,
): string {
  // Gives undefined when the definition, the parameter or the option is absent, so that each
  // caller can choose its own fallback with ??.
  const optionLabel = (key: string, wanted: string) =>
    definition?.params.find((param) => param.key === key)?.options.find(({ value }) => value === wanted)?.label
  switch (block.kind) {
    case 'group': {
      // Three values of the group have fixed words. Any other value is looked up among the options
      // of "g": "fav" reads "Favourites" if that is offered there. If it is not, or if no
      // definition was passed, the line says that the group is gone.
      const group = groupOf(block)
      if (group === 'hold') return t('aiCanvasEdit.scope.hold')
      if (group === 'withHold') return t('aiCanvasEdit.scope.mineFull')
      if (group === 'all') return t('aiCanvasEdit.scope.watch')
      return t('aiCanvasEdit.line.watchGroup', { name: optionLabel('g', group) ?? t('aiCanvasEdit.scope.groupGone') })
    }
    case 'market':
      return t('aiCanvasEdit.scope.market')
    case 'sector': {
      // The library's sectors are asked first, then the options of "s", and a dash stands in when
      // neither knows the value.
      const sector = sectorOf(block)
      const known = library?.sectors.find(({ value }) => value === sector)?.label
      return t('aiCanvasEdit.line.sector', { name: known ?? optionLabel('s', sector) ?? '—' })
    }
    case 'pick': {
      const n = pickedOf(block).length
      return n === 0 ? t('aiCanvasEdit.shot.empty') : t('aiCanvasEdit.line.stocks', { n })
    }
    // Filters, sorts and prompts let no stocks in by themselves, so they have no scope to tell.
    default:
      return ''
  }
}

/** What a block does, as its card says it. */
export function blockLine(
  t: Translate,
  library: ReviewCanvasLibrary | undefined,
  catalog: FieldCatalog | undefined,
  block: CanvasBlock,
): string {
  switch (block.kind) {
    case 'filter':
      return filterLine(t, catalog, block)
    case 'sort':
      return sortLine(t, library, catalog, block)
    case 'prompt': {
      // A prompt of nothing but spaces is trimmed to an empty text and counts as not written.
      const text = block.prompt.trim() || t('aiCanvasEdit.line.noPrompt')
      return promptModeOf(block) === 'filter' ? t('aiCanvasEdit.line.filterMode', { text }) : text
    }
    default:
      return scopeLine(t, library, library?.kinds[block.kind], block)
  }
}

/** The name of what a sort follows. */
export function sortKeyName(
  library: ReviewCanvasLibrary | undefined,
  catalog: FieldCatalog | undefined,
  token: string,
): string {
  // A label that the library offers for the token wins. Otherwise the name is built from the field
  // and the number read from the token: field "changeOver" with 20 is named with args [20], and a
  // token without a number has no args.
  const options = library?.kinds.sort.params.find(({ key }) => key === 'by')?.options
  const offered = options?.find(({ value }) => value === token)?.label
  const { fieldId, number } = readSortToken(token)
  return offered ?? fieldName(catalog, { id: fieldId, args: number === null ? [] : [number] })
}

function filterLine(t: Translate, catalog: FieldCatalog | undefined, { where, gate }: CanvasBlock): string {
  // A root of which all must hold is a list like any other. The members of another belong together.
  const conditions = where?.op === 'all' ? where.children : where ? [where] : []
  // A disabled root takes its own conditions out, while those of the gate are still shown. What
  // does not filter goes before the cut, or it would use up one of the places in the line.
  const all = [...(where?.disabled ? [] : conditions), ...(gate ?? [])].filter(isFiltering)
  if (all.length === 0) return t('aiCanvasEdit.line.noConditions')
  const text = all
    .slice(0, CONDITIONS_IN_LINE)
    .map((node) => conditionTreeText(t, catalog, node))
    .join(t('aiCanvasEdit.line.separator'))
  // Counts single conditions, not nodes: two conditions followed by a group of three active ones
  // give n = 3. The leaves are filtered again because a group that passed may still hold inactive
  // ones.
  const n = all.slice(CONDITIONS_IN_LINE).flatMap(leavesOf).filter(isFiltering).length
  return n > 0 ? t('aiCanvasEdit.line.conditionsMore', { text, n }) : text
}

function sortLine(
  t: Translate,
  library: ReviewCanvasLibrary | undefined,
  catalog: FieldCatalog | undefined,
  block: CanvasBlock,
): string {
  const { key, keep: n } = sortSpecOf(block)
  // Without a key the block still keeps n stocks, so the number is told all the same.
  if (!key) return t('aiCanvasEdit.line.noSort', { n })
  const name = sortKeyName(library, catalog, key.token)
  return t(key.order === 'asc' ? 'aiCanvasEdit.line.sortAsc' : 'aiCanvasEdit.line.sortDesc', { n, name })
}

/**
 * Label and hint both go through here, so "shot" reads the texts of "scope" in both places.
 */
function shownRole(role: CanvasRole): string {
  return role === 'shot' ? 'scope' : role
}
