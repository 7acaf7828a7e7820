/*
 * Edits one title in a small form that keeps its own draft, starting from initialTitle. Saving by
 * button or Enter goes through the same submit handler, which passes the draft to onSave only
 * while it is valid and nothing is busy. Escape leaves through onCancel and the draft is not
 * handed on.
 */
import { useState, type FormEvent } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Input } from '#app/kit/form/field/Input.tsx'
import { isComposingKeyEvent } from '#app/kit/interaction/keyEvents.ts'
import { isValidTitle } from './ConversationHistory.ts'

interface InlineTitleEditorProps {
  label: string
  initialTitle?: string
  busy: boolean
  onSave: (title: string) => void
  onCancel: () => void
}

export function InlineTitleEditor({ label, initialTitle = '', busy, onSave, onCancel }: InlineTitleEditorProps) {
  const { t } = useI18n()
  const [title, setTitle] = useState(initialTitle)
  const canSave = !busy && isValidTitle(title)
  const save = (event: FormEvent) => {
    event.preventDefault()
    if (canSave) onSave(title)
  }
  return (
    <form className="agent-history__editor" onSubmit={save}>
      <Input
        autoFocus
        fullWidth
        size="sm"
        aria-label={label}
        value={title}
        disabled={busy}
        onFocus={(event) => event.target.select()}
        onChange={(event) => setTitle(event.target.value)}
        onKeyDown={(event) => {
          if (isComposingKeyEvent(event)) {
            // The key ends the word of an input method, not the title.
            if (event.key === 'Enter') event.preventDefault()
            // Returning here also keeps an Escape pressed during composition from cancelling the
            // edit.
            return
          }
          if (event.key !== 'Escape') return
          // Stops the key at React ancestors, and the next call at native listeners still to come,
          // so that one Escape closes nothing but this editor.
          event.stopPropagation()
          event.nativeEvent.stopImmediatePropagation()
          onCancel()
        }}
      />
      <Button size="sm" type="submit" disabled={!canSave}>
        {t('chartAgent.common.save')}
      </Button>
    </form>
  )
}
