/*
 * Edits the question of a prompt block, how its answer is used, and its name, or fills all three
 * from a starter. Changes leave through onPatch and return in the block, so the text is saved with
 * each keystroke. The name is the exception: NameField holds it back until the user leaves the
 * field or presses Enter. Mode and name live together in params, and a patch carries that object
 * whole, so each change spreads the present params first.
 */
import { useRef, useState } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Input } from '#app/kit/form/field/Input.tsx'
import { Textarea } from '#app/kit/form/field/Textarea.tsx'
import { isComposingKeyEvent } from '#app/kit/interaction/keyEvents.ts'
import {
  CANVAS_LIMITS,
  countRunes,
  promptModeOf,
  promptNameOf,
  type CanvasBlock,
  type PromptMode,
} from '#packages/core/canvas/CanvasBlock.ts'
import type { BlockDefinition, PromptStarter, ReviewCanvasLibrary } from '#packages/core/canvas/ReviewCanvas.ts'
import { cutText } from '#packages/core/records/trimmedText.ts'
import { Row } from './ScopeBlockEditor.tsx'

/**
 * Gives the order of the buttons. The values are also parts of translation keys, so another mode
 * needs a text for its name and one for its hint.
 */
const MODES: readonly PromptMode[] = ['answer', 'filter']

interface PromptBlockEditorProps {
  block: CanvasBlock
  definition: BlockDefinition
  library: ReviewCanvasLibrary
  onPatch: (patch: Partial<CanvasBlock>) => void
}

/** A question in the user's own words, or one to start with. */
export function PromptBlockEditor({ block, definition, library, onPatch }: PromptBlockEditorProps) {
  const { t } = useI18n()
  const area = useRef<HTMLTextAreaElement>(null)
  const { params, prompt } = block
  // The block definition's own limit comes first, and the library's is used if it has none.
  const limit = definition.prompt?.maxLength ?? library.limits.promptRunes
  const mode = promptModeOf(block)
  // Replaces the text and the mode, but keeps a name that the user chose. A block with no name or
  // the default one takes the starter's name, cut to the limit, while one called 'My question'
  // stays so.
  function start({ name, text, mode: startMode }: PromptStarter): void {
    const own = promptNameOf(block)
    const isUnnamed = !own || own === t('aiCanvasEdit.prompt.defaultName')
    const named = isUnnamed ? { name: cutText(name, CANVAS_LIMITS.promptName) } : {}
    // All goes out in one patch. Two patches built from the same params would each lack the
    // other's change.
    onPatch({ prompt: text, params: { ...params, mode: startMode, ...named } })
    area.current?.focus({ preventScroll: true })
  }
  return (
    <div className="prompt-panel">
      <div className="prompt-panel__text">
        <Textarea
          ref={area}
          fullWidth
          autoResize
          rows={6}
          maxRows={14}
          data-first-field
          label={t('aiCanvasEdit.prompt.text')}
          placeholder={t('aiCanvasEdit.prompt.placeholder')}
          maxLength={limit}
          value={prompt}
          onChange={({ target }) => onPatch({ prompt: target.value })}
        />
        <p className="prompt-panel__foot canvas-muted">
          <span>{library.officialPrompts.includes(prompt.trim()) && t('aiCanvasEdit.prompt.official')}</span>
          <span aria-hidden>
            {countRunes(prompt)}/{limit}
          </span>
        </p>
        <Row label={t('aiCanvasEdit.prompt.mode')}>
          <div role="group" aria-label={t('aiCanvasEdit.prompt.mode')} className="prompt-panel__modes">
            {MODES.map((value) => (
              <button
                key={value}
                type="button"
                aria-pressed={value === mode}
                onClick={() => value !== mode && onPatch({ params: { ...params, mode: value } })}
              >
                <span>{t(`aiCanvasEdit.prompt.${value}`)}</span>
                <small>{t(`aiCanvasEdit.prompt.${value}Hint`)}</small>
              </button>
            ))}
          </div>
        </Row>
      </div>
      <div className="prompt-panel__side">
        {Boolean(definition.prompt?.starters.length) && (
          <Row label={t('aiCanvasEdit.prompt.starters')}>
            <div role="group" aria-label={t('aiCanvasEdit.prompt.starters')} className="canvas-pills">
              {definition.prompt!.starters.map((starter) => (
                <Button key={starter.id} size="sm" onClick={() => start(starter)}>
                  {starter.name}
                </Button>
              ))}
            </div>
          </Row>
        )}
        <NameField block={block} onPatch={onPatch} />
      </div>
    </div>
  )
}

/**
 * The undefined state means that nothing is being typed and the stored name is shown. An empty
 * string is different: it is a name that the user has just cleared.
 */
function NameField({ block, onPatch }: Pick<PromptBlockEditorProps, 'block' | 'onPatch'>) {
  const { t } = useI18n()
  const name = promptNameOf(block)
  const [typed, setTyped] = useState<string>()
  function settle(): void {
    // Enter settles the name and leaving the field calls this again. By then typed is undefined,
    // and no second patch is sent.
    if (typed === undefined) return
    const next = cutText(typed.trim(), CANVAS_LIMITS.promptName)
    // Reset before the comparison, so that a name with only blanks added falls back to the stored
    // one even though no patch follows.
    setTyped(undefined)
    if (next === name) return
    // A cleared name is removed from params and not stored as an empty string: '   ' is trimmed to
    // '', and the patch has all params but the name.
    const { name: _, ...unnamed } = block.params
    onPatch({ params: next ? { ...unnamed, name: next } : unnamed })
  }
  return (
    <Input
      fullWidth
      label={t('aiCanvasEdit.prompt.name')}
      placeholder={t('aiCanvasEdit.prompt.defaultName')}
      maxLength={CANVAS_LIMITS.promptName}
      value={typed ?? name}
      onChange={({ target }) => setTyped(target.value)}
      onBlur={settle}
      onKeyDown={(event) => {
        // An Enter that only confirms a composed character of an input method must not end the
        // editing.
        if (event.key === 'Enter' && !isComposingKeyEvent(event)) settle()
      }}
    />
  )
}
