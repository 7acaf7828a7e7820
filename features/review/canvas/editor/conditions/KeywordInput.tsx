/*
 * Lets the keywords of a condition be typed as one line of text. The draft lives in typed and
 * leaves the leaf untouched until settle, on blur or Enter, splits it and hands out the new list.
 */
import { useState } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Input } from '#app/kit/form/field/Input.tsx'
import { isComposingKeyEvent } from '#app/kit/interaction/keyEvents.ts'
import { OPERAND_LIMITS, type ConditionLeaf } from '#packages/core/canvas/conditions.ts'

const BETWEEN_WORDS = /[\s,，、]+/

interface KeywordInputProps {
  leaf: ConditionLeaf
  label: string
  onChange: (leaf: ConditionLeaf) => void
}

export function KeywordInput({ leaf, label, onChange }: KeywordInputProps) {
  const { t } = useI18n()
  const current = Array.isArray(leaf.value) ? leaf.value.join(' ') : ''
  const [typed, setTyped] = useState<string>()
  // Enter clears the draft, so the blur that follows finds nothing to do. A draft that yields the
  // same words causes no onChange.
  function settle(): void {
    if (typed === undefined) return
    const words = splitKeywords(typed)
    setTyped(undefined)
    if (words.join(' ') !== current) onChange({ ...leaf, value: words })
  }
  return (
    <Input
      size="sm"
      className="canvas-keywords"
      aria-label={t('aiCanvasEdit.cond.keywordsAria', { name: label })}
      placeholder={t('aiCanvasEdit.cond.keywordsPlaceholder')}
      value={typed ?? current}
      onChange={({ target }) => setTyped(target.value)}
      onBlur={settle}
      onKeyDown={(event) => {
        // An Enter that belongs to an input method's composition must not end the draft.
        if (event.key === 'Enter' && !isComposingKeyEvent(event)) settle()
      }}
    />
  )
}

/**
 * Blanks go before the cut, so they don't use up the limit: ', AI，chip ' gives ['AI', 'chip'].
 */
export function splitKeywords(text: string): string[] {
  return text.split(BETWEEN_WORDS).filter(Boolean).slice(0, OPERAND_LIMITS.keywords)
}
