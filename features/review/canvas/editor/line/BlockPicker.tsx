/*
 * Lists the roles that a new block can have and reports the chosen one; inserting the block is
 * left to the owner. A role that can't be added now stays visible but disabled, with the limit in
 * place of its hint.
 */
import { useI18n } from '#app/i18n/useI18n.ts'
import { MenuHeading, MenuItem } from '#app/kit/menu/MenuItem.tsx'
import { roleHint, roleName } from '#features/review/canvas/blockTexts.ts'
import { canAddRole, isSource, type CanvasBlock, type CanvasRole } from '#packages/core/canvas/CanvasBlock.ts'
import type { ReviewCanvasLibrary } from '#packages/core/canvas/ReviewCanvas.ts'

interface BlockPickerProps {
  library: ReviewCanvasLibrary
  blocks: readonly CanvasBlock[]
  /** Where the block will stand. */
  at: number
  onPick: (role: CanvasRole) => void
}

/** The menu of what can be added to the line at one place. */
export function BlockPicker({ library, blocks, at, onPick }: BlockPickerProps) {
  const { t } = useI18n()
  // The texts count blocks from one, as the cards do: `at` 1 in a line of three lies between
  // blocks 1 and 2, while `at` 3 is the end.
  const where =
    at >= blocks.length ? t('aiCanvasEdit.picker.end') : t('aiCanvasEdit.picker.between', { a: at, b: at + 1 })
  const lead = t('aiCanvasEdit.picker.lead', { where })
  const isFull = blocks.length >= library.limits.blocks
  // One text serves all refused roles: a full line names the block limit, and otherwise the prompt
  // limit is given.
  const fullText = isFull
    ? t('aiCanvasEdit.line.full', { n: library.limits.blocks })
    : t('aiCanvasEdit.picker.promptFull', { n: library.limits.prompts })
  // A scope is offered only while the line doesn't begin with a source.
  const roles: CanvasRole[] = [...(isSource(blocks[0]) ? [] : ['scope' as const]), 'filter', 'sort', 'prompt']
  return (
    <div role="group" aria-label={lead} className="block-picker">
      <MenuHeading>{lead}</MenuHeading>
      {roles.map((role) => {
        const canAdd = canAddRole(library.limits, blocks, role)
        return (
          <MenuItem
            key={role}
            label={roleName(t, role)}
            description={canAdd ? roleHint(t, role) : fullText}
            disabled={!canAdd}
            onClick={() => onPick(role)}
          />
        )
      })}
    </div>
  )
}
