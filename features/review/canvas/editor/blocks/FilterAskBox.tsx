/*
 * Turns a typed or dictated sentence into a proposed condition tree and hands it on only when the
 * user accepts it. Typing and speech both write into one text state, which compile sends to
 * reviewCanvasApi together with the canvas and block ids. The answer is held apart from the block
 * and previewed by FoundConditions, whose buttons lead back to apply, where the tree is combined
 * with the block's present conditions before onApply gets it. A sentence can't be sent while voice
 * input is busy, and the microphone button is disabled during a compile. A new compile first
 * clears the last proposal and error, so neither stands beside a request that is still running.
 */
import { Mic } from 'lucide-react'
import { useRef, useState } from 'react'
import { VoiceLevelMeter } from '#agent/voice/VoiceLevelMeter.tsx'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { Textarea } from '#app/kit/form/field/Textarea.tsx'
import { isComposingKeyEvent } from '#app/kit/interaction/keyEvents.ts'
import { ErrorLine } from '#app/kit/status/ErrorLine.tsx'
import { InlineNotice } from '#app/kit/status/InlineNotice.tsx'
import { conditionTreeText } from '#features/review/canvas/conditionText.ts'
import { reviewCanvasApi } from '#features/review/canvas/reviewCanvasApi.ts'
import type { CanvasBlock } from '#packages/core/canvas/CanvasBlock.ts'
import { combineConditions, leavesOf } from '#packages/core/canvas/conditionTree.ts'
import type { FieldCatalog } from '#packages/core/canvas/FieldCatalog.ts'
import type { CompiledFilter } from '#packages/core/canvas/ReviewCanvas.ts'
import { cutText } from '#packages/core/records/trimmedText.ts'
import { newReviewRequestId } from '#state/review/model/model.ts'
import { aiCanvasErrorKey, parseReviewApiError } from '#state/review/model/reviewErrors.ts'
import { useFilterVoice } from './useFilterVoice.ts'

/**
 * Used twice: as the maxLength of the textarea, which restrains typing only, and in cutText for
 * dictated text, which is set by code and so passes by maxLength.
 */
const LONGEST_SENTENCE = 500

interface FilterAskBoxProps {
  canvasId: string
  block: CanvasBlock
  catalog: FieldCatalog | undefined
  /**
   * Receives the finished tree, already combined with what the block had, and not just the part
   * that was found.
   */
  onApply: (where: CanvasBlock['where']) => void
}

/** Turns a sentence into conditions, which the user then takes over or not. */
export function FilterAskBox({ canvasId, block, catalog, onApply }: FilterAskBoxProps) {
  const { t } = useI18n()
  const input = useRef<HTMLTextAreaElement>(null)
  // State instead of a ref, because the voice hook needs the element itself: it is null in the
  // first render, and setting it causes the render that passes it on.
  const [box, setBox] = useState<HTMLElement | null>(null)
  const [text, setText] = useState('')
  const [isCompiling, setCompiling] = useState(false)
  const [found, setFound] = useState<CompiledFilter | null>(null)
  // A translation key and not a text, so the message is translated anew at each render.
  const [errorKey, setErrorKey] = useState<string | null>(null)
  /** The service recognises a repeated request by its id. */
  const failed = useRef<{ text: string; requestId: string }>(undefined)
  // Speech is added after what is already written, not put in its place: 'low debt ' and ' high
  // yield ' become 'low debt high yield'. The updater form takes the text as it is when the speech
  // arrives, which may be later than the render that made this callback.
  const voice = useFilterVoice((spoken) => {
    const said = onOneLine(spoken.trim())
    setText((written) => cutText(written.trim() ? `${written.trimEnd()} ${said}` : said, LONGEST_SENTENCE))
    input.current?.focus({ preventScroll: true })
  }, box)
  // Asking for the microphone and processing the speech count as listening too, since text can
  // still arrive then and would miss a sentence that was already sent.
  const isListening = ['recording', 'requesting', 'processing'].includes(voice.state)

  async function compile(): Promise<void> {
    const sentence = text.trim()
    // The button is disabled in these cases, but the keyboard shortcut comes here directly and
    // needs the same guard.
    if (!sentence || isCompiling || isListening) return
    // Trying the same sentence again after a failure reuses its id, while a changed sentence gets
    // a new one. The comparison uses trimmed text, so an added space at the end is still the same
    // request.
    const requestId = failed.current?.text === sentence ? failed.current.requestId : newReviewRequestId()
    // Cleared before the call and set again only on failure. After a success, the same sentence
    // therefore counts as a new request.
    failed.current = undefined
    setErrorKey(null)
    setFound(null)
    setCompiling(true)
    try {
      setFound(await reviewCanvasApi.compileFilter({ requestId, text: sentence, canvasId, blockUid: block.uid }))
    } catch (failure) {
      failed.current = { text: sentence, requestId }
      setErrorKey(aiCanvasErrorKey(parseReviewApiError(failure).code))
    } finally {
      setCompiling(false)
    }
  }
  // Reached only from the preview, which is rendered while found is set, and so the non-null
  // assertion holds. Clearing both states closes the preview and leaves the box empty for the next
  // sentence.
  function apply(mode: 'replace' | 'merge'): void {
    onApply(combineConditions(block.where, block.gate, found!.root, mode))
    setFound(null)
    setText('')
  }
  return (
    <div ref={setBox} className="filter-ask">
      <div className="filter-ask__box">
        <Textarea
          ref={input}
          fullWidth
          autoResize
          rows={2}
          maxRows={6}
          data-first-field
          label={t('aiCanvasEdit.filter.ask.label')}
          placeholder={t('aiCanvasEdit.filter.ask.placeholder')}
          disabled={isCompiling}
          maxLength={LONGEST_SENTENCE}
          value={text}
          onChange={({ target }) => setText(onOneLine(target.value))}
          onKeyDown={(event) => {
            // Ctrl or Cmd with Enter sends the sentence. A plain Enter is left to the textarea,
            // whose line break onOneLine then turns into a space.
            if (event.key !== 'Enter' || !(event.ctrlKey || event.metaKey) || isComposingKeyEvent(event)) return
            event.preventDefault()
            void compile()
          }}
        />
        <div className="filter-ask__tools">
          {voice.state === 'recording' && (
            <VoiceLevelMeter
              meter={voice.meter}
              maxSeconds={voice.maxSeconds}
              onCancel={voice.cancel}
              onFinish={voice.finish}
            />
          )}
          {voice.featureOn && (
            <IconButton
              size="sm"
              icon={<Icon icon={Mic} />}
              aria-label={t(
                voice.state === 'recording' ? 'aiCanvasEdit.filter.ask.micStop' : 'aiCanvasEdit.filter.ask.mic',
              )}
              aria-pressed={voice.state === 'recording'}
              disabled={isCompiling}
              onClick={voice.toggle}
            />
          )}
          <Button size="sm" loading={isCompiling} disabled={!text.trim() || isListening} onClick={() => void compile()}>
            {isCompiling ? t('aiCanvasEdit.filter.ask.compiling') : t('aiCanvasEdit.filter.ask.compile')}
          </Button>
        </div>
      </div>
      {voice.error && <ErrorLine>{voice.error}</ErrorLine>}
      {errorKey && <InlineNotice>{t(errorKey)}</InlineNotice>}
      {found && (
        <FoundConditions
          found={found}
          catalog={catalog}
          hasOthers={leavesOf(block.where).length > 0 || Boolean(block.gate?.length)}
          onApply={apply}
          onDismiss={() => setFound(null)}
        />
      )}
    </div>
  )
}

interface FoundConditionsProps {
  found: CompiledFilter
  catalog: FieldCatalog | undefined
  /** The filter has conditions already. */
  hasOthers: boolean
  /**
   * 'replace' is offered whenever conditions were found, 'merge' only if the filter has some
   * already.
   */
  onApply: (mode: 'replace' | 'merge') => void
  onDismiss: () => void
}

/**
 * Previews an answer, which may also be empty: without any condition there is a line that says so,
 * and of the buttons only the one to dismiss remains. Parts of the sentence that found no field,
 * and a note, are shown in both cases.
 */
function FoundConditions({ found, catalog, hasOthers, onApply, onDismiss }: FoundConditionsProps) {
  const { t } = useI18n()
  // The list shows the children of the root without the way they are joined. For that reason the
  // line above names the operator whenever it is not 'all'.
  const { root, unmatched, note } = found
  const leaves = leavesOf(root)
  const text = (key: string, values?: Record<string, string>) => t(`aiCanvasEdit.filter.ask.${key}`, values)
  return (
    <section aria-label={text('preview')} className="filter-ask__found">
      <p className="canvas-muted">
        {leaves.length === 0
          ? text('none')
          : root.op === 'all'
            ? text('found')
            : t(`aiCanvasEdit.cond.groupOp.${root.op}`)}
      </p>
      {leaves.length > 0 && (
        <ul>
          {root.children.map((node) => (
            <li key={node.id}>{conditionTreeText(t, catalog, node)}</li>
          ))}
        </ul>
      )}
      {unmatched.length > 0 && (
        <p className="canvas-muted">
          {text('unmatched', { text: unmatched.join(t('configUi.common.listSeparator')) })}
        </p>
      )}
      {note && <p className="canvas-muted">{note}</p>}
      <div className="canvas-pills">
        {leaves.length > 0 && (
          <Button variant="primary" onClick={() => onApply('replace')}>
            {text(hasOthers ? 'replace' : 'use')}
          </Button>
        )}
        {leaves.length > 0 && hasOthers && <Button onClick={() => onApply('merge')}>{text('merge')}</Button>}
        <Button variant="ghost" onClick={onDismiss}>
          {text('dismiss')}
        </Button>
      </div>
    </section>
  )
}

/**
 * Joins lines with one space and takes the blanks around each break along: 'low debt \n\n high
 * yield' becomes 'low debt high yield'. Spaces without a break stay, so a space typed at the end
 * isn't lost before the next word.
 */
function onOneLine(text: string): string {
  return text.replaceAll(/\s*\n\s*/g, ' ')
}
