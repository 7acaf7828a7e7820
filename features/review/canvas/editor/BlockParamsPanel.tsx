/*
 * Shows the settings of the selected block, or a notice when none is selected or a run locks the
 * canvas. The block's role decides which editor appears, with the block's problem above it.
 * Nothing is stored here: the editors hand their changes to onUpdate, and the new block comes back
 * through the props. A growing focus token brings the keyboard focus to the first field.
 */
import { useEffect, useRef } from 'react'
import type { Translate } from '#app/i18n/i18n.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { findTabStops } from '#app/kit/focus/tabStops.ts'
import { InlineNotice } from '#app/kit/status/InlineNotice.tsx'
import { roleHint, roleName } from '#features/review/canvas/blockTexts.ts'
import { promptModeOf, roleOf, type CanvasBlock } from '#packages/core/canvas/CanvasBlock.ts'
import type { CanvasProblem, ReviewCanvasLibrary } from '#packages/core/canvas/ReviewCanvas.ts'
import { FilterBlockEditor } from './blocks/FilterBlockEditor.tsx'
import { PromptBlockEditor } from './blocks/PromptBlockEditor.tsx'
import { ScopeBlockEditor } from './blocks/ScopeBlockEditor.tsx'
import { SortBlockEditor } from './blocks/SortBlockEditor.tsx'
import './BlockParamsPanel.css'

export interface BlockParamsPanelProps {
  canvasId: string
  block: CanvasBlock | undefined
  blocks: readonly CanvasBlock[]
  library: ReviewCanvasLibrary
  problems: readonly CanvasProblem[]
  running: boolean
  /** A larger number moves the focus into the panel. */
  focusToken: number
  /**
   * Takes a function of the block, so that a change is applied to its current state and not to the
   * one last rendered.
   */
  onUpdate: (uid: string, update: (block: CanvasBlock) => CanvasBlock) => void
}

/** Where the chosen block is changed. */
export function BlockParamsPanel(props: BlockParamsPanelProps) {
  const { block, running, focusToken } = props
  const { t } = useI18n()
  const panel = useRef<HTMLElement>(null)
  useEffect(() => {
    // Effects run after the commit, so the fields of a newly selected block are already in the
    // document. The section is rendered in every state, which is why the ref is set.
    if (focusToken > 0) focusFirstField(panel.current!)
  }, [focusToken])
  // tabIndex -1 lets a script focus the section without making it a tab stop. The key remounts the
  // editor for another block, so no local state carries over between blocks.
  return (
    <section ref={panel} aria-label={t('aiCanvasEdit.page.params')} tabIndex={-1} className="canvas-panel">
      {running || !block ? (
        <p className="canvas-panel__notice canvas-muted">
          {t(running ? 'aiCanvasEdit.panel.locked' : 'aiCanvasEdit.panel.hint')}
        </p>
      ) : (
        <BlockEditor key={block.uid} {...props} block={block} />
      )}
    </section>
  )
}

function BlockEditor(props: BlockParamsPanelProps & { block: CanvasBlock }) {
  const { canvasId, block, blocks, library, problems, onUpdate } = props
  const { t } = useI18n()
  const { uid } = block
  const role = roleOf(block)
  // Only the first problem of the block is shown.
  const problem = problems.find((one) => one.uid === uid)
  // Merges one level deep: fields not named in part are kept, but params are replaced as a whole.
  // An editor must therefore pass the complete params.
  const patch = (part: Partial<CanvasBlock>) => onUpdate(uid, (current) => ({ ...current, ...part }))
  const setParams = (params: CanvasBlock['params']) => patch({ params })
  const notice = problem && <InlineNotice>{problem.text}</InlineNotice>
  if (role === 'filter') {
    // It lays itself out, with the total at the bottom.
    return (
      <>
        {notice}
        <FilterBlockEditor canvasId={canvasId} block={block} blocks={blocks} onChange={patch} />
      </>
    )
  }
  // Only prompts depend on their neighbours in this way; other roles have no notes.
  const notes = role === 'prompt' ? promptNotes(t, blocks, block) : undefined
  return (
    <div className="canvas-panel__body">
      {role !== 'prompt' && (
        <h3 className="canvas-muted">
          {t('aiCanvasEdit.panel.title', { name: roleName(t, role), hint: roleHint(t, role) })}
        </h3>
      )}
      {notice}
      {notes?.warning && <InlineNotice>{notes.warning}</InlineNotice>}
      {notes?.muted && <p className="canvas-muted">{notes.muted}</p>}
      {(role === 'scope' || role === 'shot') && (
        <ScopeBlockEditor
          block={block}
          library={library}
          onReplace={(next) => onUpdate(uid, () => next)}
          onParams={setParams}
        />
      )}
      {role === 'sort' && (
        <SortBlockEditor block={block} library={library} definition={library.kinds.sort} onChange={setParams} />
      )}
      {role === 'prompt' && (
        <PromptBlockEditor block={block} library={library} definition={library.kinds.prompt} onPatch={patch} />
      )}
    </div>
  )
}

/** What follows for a prompt from those around it. */
function promptNotes(t: Translate, blocks: readonly CanvasBlock[], block: CanvasBlock) {
  // Prompts in 'answer' mode, wherever they stand in the line.
  const answering = blocks.filter((one) => one.kind === 'prompt' && promptModeOf(one) === 'answer')
  const isAnswer = promptModeOf(block) === 'answer'
  // indexOf compares by identity, so block must be the very object in blocks. With a filtering
  // prompt before an answering one the search finds the answer and there is no warning; in the
  // reverse order nothing follows and the warning appears.
  const hasAnswerAfter = blocks.slice(blocks.indexOf(block) + 1).some((one) => answering.includes(one))
  return {
    warning: !isAnswer && !hasAnswerAfter ? t('aiCanvasEdit.panel.filterLast') : undefined,
    muted: isAnswer && answering.length > 1 ? t('aiCanvasEdit.panel.composed') : undefined,
  }
}

/** The first field, or else the panel itself. */
function focusFirstField(panel: HTMLElement): void {
  const marked = panel.querySelector<HTMLElement>('[data-first-field]')
  // The mark may sit on a field or on a wrapper. For a wrapper the first tab stop inside is taken;
  // if there is no mark or no stop, the panel gets the focus.
  const field = marked?.matches(':enabled, input, textarea, button') ? marked : marked && findTabStops(marked)[0]
  const target = field ?? panel
  // Without preventScroll the browser would scroll the target into view and the page would jump.
  target.focus({ preventScroll: true })
}
