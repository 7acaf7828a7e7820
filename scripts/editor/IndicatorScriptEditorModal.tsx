import { useEffect, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Dialog, DialogPortal } from '#app/kit/dialog/Dialog.tsx'
import { DialogContent } from '#app/kit/dialog/DialogContent.tsx'
import {
  DialogCloseButton,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '#app/kit/dialog/dialogParts.tsx'
import { Checkbox } from '#app/kit/form/choice/Checkbox.tsx'
import { Input } from '#app/kit/form/field/Input.tsx'
import { Textarea } from '#app/kit/form/field/Textarea.tsx'
import { isPhoneLayout } from '#app/platform/device/usePhoneLayout.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import type { PineDiagnostic } from '#packages/core/scripts/PineScriptResult.ts'
import { prefetchLanguageEngine, validateScript } from '#scripts/runtime/languageEngineManager.ts'
import { checkableSourceOf, importedSource } from '#scripts/run/requests/savedLibraries.ts'
import { analyzePineCompatibility, type PineCompatibilityIssue } from '#pine/engine/analyzePineCompatibility.ts'
import {
  detectScriptKind,
  readScriptDeclarationTitle,
  replaceScriptDeclarationTitle,
} from '#pine/reading/declarationTitle.ts'
import { isSameScriptCode, MAX_SCRIPT_NAME_LENGTH } from '#scripts/library/SavedScript.ts'
import { ScriptCodeEditor } from './ScriptCodeEditor.tsx'
import { explainDiagnostic, locateDiagnostic } from './translateScriptMessage.ts'
import { askToDiscardScript, setScriptUnsavedGuard } from './unsavedScriptGuard.ts'
import { useScriptCodeEditor } from './useScriptCodeEditor.ts'
import './IndicatorScriptEditorModal.css'

/** Checking a long script takes longer than a key press may. */
const VALIDATION_DELAY_MS = 200
const MAX_LISTED_PROBLEMS = 3
const UNSAVED_REASON = 'indicator-script-editor'

export interface EditedScript {
  title: string
  code: string
  favorite: boolean
}

interface IndicatorScriptEditorModalProps {
  mode: 'create' | 'edit'
  initialTitle: string
  initialCode: string
  initialFavorite?: boolean
  /** What was typed before the window was taken away without a question. It opens with this. */
  unsaved?: EditedScript
  onEdit: (script: EditedScript) => void
  onClose: () => void
  /** Answers whether the script was saved. If not, the window stays with its text. */
  onSave: (script: EditedScript) => boolean | Promise<boolean>
}

const log = createLogger('ScriptEditor')

/** A small window for writing one indicator. Nothing reaches the caller before a script has passed the checks. */
export function IndicatorScriptEditorModal(props: IndicatorScriptEditorModalProps) {
  const { mode, initialTitle, initialCode, initialFavorite = false, unsaved, onEdit, onClose, onSave } = props
  const { t } = useI18n()
  const [typedTitle, setTitle] = useState(unsaved?.title)
  const [code, setCode] = useState(unsaved?.code ?? initialCode)
  const declaredTitle = readScriptDeclarationTitle(code)?.slice(0, MAX_SCRIPT_NAME_LENGTH)
  // A text that is pasted as a new script brings its name along, until the user types another.
  const title = typedTitle ?? ((mode === 'create' && declaredTitle) || initialTitle)
  const [favorite, setFavorite] = useState(unsaved?.favorite ?? initialFavorite)
  const { problems, answerSave, warnings } = useChecksOf(code)
  const saving = useRef<Promise<string | undefined>>(undefined)
  const [isSaving, setSaving] = useState(false)
  const [isPhone] = useState(isPhoneLayout)
  const editor = useScriptCodeEditor(problems, !isPhone, warnings)
  const { handleSaveRef } = editor
  const isChanged = title !== initialTitle || !isSameScriptCode(code, initialCode)

  useEffect(() => {
    handleSaveRef.current = () => void save()
    const steps = { save: saveOnLeaving, discard: onClose }
    setScriptUnsavedGuard(isChanged, { title, steps, reason: UNSAVED_REASON })
    return () => setScriptUnsavedGuard(false, { title, steps, reason: UNSAVED_REASON })
  })
  useEffect(() => onEdit({ title, code, favorite }), [onEdit, title, code, favorite])

  /** Renders at once, as with any other field, so that a reload right after a key finds the text guarded. */
  function takeTyped(typed: string): void {
    flushSync(() => setCode(typed))
  }

  /** Resolves to the reason when the script could not be saved. */
  function save(name = title.trim()): Promise<string | undefined> {
    if (saving.current) return saving.current
    setSaving(true)
    return (saving.current = write(name).finally(() => {
      saving.current = undefined
      setSaving(false)
    }))
  }

  async function saveOnLeaving(): Promise<void> {
    const refusal = await save(title.trim() || declaredTitle || t('scriptStudio.common.unnamedScript'))
    if (refusal !== undefined) throw new Error(refusal)
  }

  async function write(name: string): Promise<string | undefined> {
    const refuse = (key: string, line?: number) => {
      answerSave([{ line, column: 1, type: 'parse', message: t(key) }])
      return t(key)
    }
    if (!name) return refuse('configUi.indicator.editor.titleRequired', 1)
    await loadEngine()
    // Read only now, so that the last key counts, and all that was typed while the engine was loading.
    const titledCode = replaceScriptDeclarationTitle(editor.editorRef.current?.getValue() ?? code, name)
    if (detectScriptKind(titledCode) !== 'indicator') return refuse('configUi.indicator.editor.mustDeclareIndicator', 1)
    const found = problemsOf(titledCode)
    answerSave(found)
    if (found.length > 0) return found[0]!.message
    if (!(await onSave({ title: name, code: titledCode, favorite })))
      return refuse('scriptingMeta.script.catalog.notSaved')
    onClose()
    return undefined
  }

  async function close(): Promise<void> {
    // What is being saved can't be taken back any more.
    if (isSaving) return
    if (!isChanged || (await askToDiscardScript({ confirmText: t('configUi.indicator.editor.discard') }))) onClose()
  }

  return (
    <Dialog open onOpenChange={close}>
      <DialogPortal>
        <DialogContent size="xl" fillsNarrowWindow className="script-editor-modal">
          <DialogHeader>
            <DialogTitle>
              {t(mode === 'create' ? 'configUi.indicator.editor.createTitle' : 'configUi.indicator.editor.editTitle')}
            </DialogTitle>
            <DialogDescription>
              {t('configUi.indicator.editor.meta', { count: code.split('\n').length })}
            </DialogDescription>
            <DialogCloseButton disabled={isSaving} />
          </DialogHeader>
          <div className="script-editor-modal__name" inert={isSaving}>
            <Input
              data-autofocus
              fullWidth
              autoComplete="off"
              maxLength={MAX_SCRIPT_NAME_LENGTH}
              label={t('configUi.indicator.editor.nameLabel')}
              placeholder={t('configUi.indicator.editor.namePlaceholder')}
              value={title}
              onChange={(event) => setTitle(event.target.value)}
            />
            <Checkbox
              label={t('configUi.indicator.editor.favoriteLabel')}
              checked={favorite}
              onChange={(event) => setFavorite(event.target.checked)}
            />
          </div>
          {isPhone ? (
            // The code editor's package doesn't support the keyboards of phones.
            <Textarea
              fullWidth
              className="script-editor-modal__code"
              rows={12}
              spellCheck={false}
              autoCapitalize="off"
              autoCorrect="off"
              aria-label={t('configUi.indicator.editor.codeLabel')}
              readOnly={isSaving}
              value={code}
              onChange={(event) => setCode(event.target.value)}
            />
          ) : (
            <ScriptCodeEditor editor={editor} initialCode={code} onChange={takeTyped} />
          )}
          <DialogFooter>
            <Problems errors={problems} warnings={warnings} />
            <Button variant="secondary" disabled={isSaving} onClick={() => void close()}>
              {t('common.cancel')}
            </Button>
            <Button variant="primary" loading={isSaving} onClick={() => void save()}>
              {t('configUi.indicator.editor.save')}
            </Button>
          </DialogFooter>
        </DialogContent>
      </DialogPortal>
    </Dialog>
  )
}

interface ProblemsProps {
  /** These keep the script from being saved. */
  errors: readonly PineDiagnostic[]
  warnings: readonly PineCompatibilityIssue[]
}

function Problems({ errors, warnings }: ProblemsProps) {
  const { t } = useI18n()
  const problems = [...errors, ...warnings]
  const { length: count } = problems
  return (
    <div className="script-editor-modal__problems" aria-live="polite" data-failed={errors.length > 0 || undefined}>
      <strong>
        {count > 0
          ? t('configUi.indicator.editor.problemCount', { count })
          : t('configUi.indicator.editor.diagnosticsOk')}
      </strong>
      {problems.slice(0, MAX_LISTED_PROBLEMS).map(({ line, message }, index) => (
        <p key={index}>
          {t('configUi.indicator.editor.problem', {
            place: t(line ? 'configUi.indicator.editor.errorLine' : 'configUi.indicator.editor.errorNoLine', { line }),
            message,
          })}
        </p>
      ))}
    </div>
  )
}

/**
 * The engine's findings, a moment after each change. A refused save puts its own reason in the place of the problems.
 * Warnings tell what runs otherwise than it reads, and there are none while the script can't be read.
 */
function useChecksOf(code: string) {
  const [problems, setProblems] = useState<readonly PineDiagnostic[]>([])
  /** A save has answered for this text. The check that was still waiting must not take its reason away. */
  const isAnswered = useRef(false)
  const [warnings, setWarnings] = useState<readonly PineCompatibilityIssue[]>([])
  useEffect(() => {
    let isCurrent = true
    isAnswered.current = false
    const check = async () => {
      await loadEngine()
      if (!isCurrent || isAnswered.current) return
      const found = problemsOf(code)
      setProblems(found)
      const report =
        found.length > 0
          ? undefined
          : analyzePineCompatibility(checkableSourceOf(code), { resolveImport: importedSource })
      setWarnings(report?.unsupported ?? [])
    }
    const timer = setTimeout(() => void check(), VALIDATION_DELAY_MS)
    return () => {
      isCurrent = false
      clearTimeout(timer)
    }
  }, [code])
  function answerSave(found: readonly PineDiagnostic[]): void {
    isAnswered.current = true
    setProblems(found)
  }
  return { problems, answerSave, warnings }
}

function problemsOf(code: string): PineDiagnostic[] {
  return validateScript(checkableSourceOf(code))
    .map(locateDiagnostic)
    .map((problem) => ({ ...problem, message: explainDiagnostic(problem) }))
}

/** Without the engine nothing is checked, which is better than a text that cannot be saved. */
function loadEngine(): Promise<void> {
  return prefetchLanguageEngine().catch((error) => log.warn('The script engine could not be loaded.', error))
}
