/*
 * Shows the dialog in which a skill is written, stored and, while the hub is available, shared.
 * The dialog is mounted only while the editor store holds a draft; it seeds its fields from that
 * draft plus what was typed before, and notes each change back in the store. Saving writes to the
 * local skills store first and turns to the shared copy second, so a failed sharing step leaves a
 * stored skill and a dialog that can try again. The body fields work on the state of
 * `useSkillBody`, the sharing fields on that of `useSharing`, and `save` reads both.
 */
import { useEffect, useRef, useState } from 'react'
import { communitySkills, isSkillGone } from '#agent/skills/community/communitySkills.ts'
import { shareSkillChange } from '#agent/skills/community/shareSkillChange.ts'
import { useSkillHub } from '#agent/skills/community/SkillHub.ts'
import { useSkillsStore, type SkillDraft } from '#agent/skills/SkillsStore.ts'
import { slotToken } from '#agent/skills/skillTexts.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { askToDiscardChanges } from '#app/kit/dialog/confirm/askToDiscardChanges.ts'
import { DialogBody, DialogFooter } from '#app/kit/dialog/dialogParts.tsx'
import { TitledDialog } from '#app/kit/dialog/TitledDialog.tsx'
import { Checkbox } from '#app/kit/form/choice/Checkbox.tsx'
import { ToggleChips } from '#app/kit/form/choice/Chips.tsx'
import { Input } from '#app/kit/form/field/Input.tsx'
import { useAction } from '#app/kit/loading/useAnswer.ts'
import { SKILL_LIMITS } from '#packages/core/wire/communitySkills.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { useUnsavedContent } from '#services/updates/useUnsavedContent.ts'
import { closeSkillEditor, noteTypedSkill, openSkillEditor, useSkillEditor } from './skillEditor.ts'
import { skillSentences } from './skillSentences.ts'
import { StepEditor, type StepEditorHandle } from './StepEditor.tsx'
import { textAsEdited, useSkillBody, type SkillBody } from './useSkillBody.ts'
import './SkillEditorDialog.css'

export function SkillEditorDialog() {
  const draft = useSkillEditor((state) => state.draft)
  const userId = useAuthStore((state) => state.user?.id)
  // A change of user id remounts the editor, so field state of one user is not carried over to the
  // next; the new mount seeds itself from the store again.
  return draft && <Editor key={userId} draft={draft} />
}

function Editor({ draft }: { draft: SkillDraft }) {
  const { t } = useI18n()
  // Taken once at mount, because `typed` changes with each key and must not reseed the fields.
  // Typed values win: a draft named "A" with the typed name "B" opens as "B", while `isChanged`
  // still compares with "A".
  const [opened] = useState(() => ({ ...draft, ...useSkillEditor.getState().typed }))
  const body = useSkillBody(opened.text)
  const [name, setName] = useState(opened.name)
  const sharing = useSharing(draft)
  const [error, setError] = useState('')
  const { run, isRunning } = useAction()
  const isHubAvailable = useSkillHub((hub) => hub.availability === 'available')

  const { text } = body
  useEffect(() => noteTypedSkill({ name, text }), [name, text])
  // The stored text is first brought into the form that the editor itself produces. Otherwise a
  // skill whose steps are numbered in another way would count as changed as soon as it is opened.
  const isChanged = name !== draft.name || text.trim() !== textAsEdited(draft.text).trim()
  useUnsavedContent(isChanged, {
    reason: 'skill-editor',
    description: t('agentCards.skills.unsaved'),
    discard: closeSkillEditor,
    async save() {
      // `save` reports what went wrong in the error line and then returns normally. A draft that
      // is still open afterwards is therefore the sign of an unfinished save, and the throw passes
      // it on to the caller.
      await save()
      if (useSkillEditor.getState().draft) throw new Error(t('agentCards.skills.unsaved'))
    },
  })

  async function close(): Promise<void> {
    const question = { title: t('agentCards.skills.unsaved'), confirmText: t('configUi.indicator.editor.discard') }
    if (!isChanged || (await askToDiscardChanges(question))) closeSkillEditor()
  }

  async function save(): Promise<void> {
    // The link to a shared copy that is gone has been taken off the stored skill since the editor opened.
    const stored = useSkillsStore.getState().skills.find(({ id }) => id === draft.id) ?? draft
    // The stored record supplies what the editor has no field for, such as `sharedId`, so the
    // typed values must come after the spread. A new draft has no id and gets one here.
    const skill = { ...stored, id: draft.id ?? crypto.randomUUID(), name: name.trim(), text: body.text.trim() }
    // Counted in code points, so an emoji that takes two UTF-16 units counts as 1.
    if (Array.from(skill.text).length > SKILL_LIMITS.text) {
      return setError(t('agentCards.skills.textTooLong', { max: SKILL_LIMITS.text }))
    }
    const store = useSkillsStore.getState()
    const result = store.save(skill)
    // Both refusals end here, before the hub is asked, and leave the dialog open with the typed
    // text.
    if (result === 'full') return setError(t('agentCards.skills.full', { max: SKILL_LIMITS.skills }))
    if (result === 'invalid') return setError(t('agentCards.skills.textRequired'))
    if (!isHubAvailable) return closeSkillEditor()
    const change = await shareSkillChange(skill, sharing)
    if (change.result === 'shared') {
      // Sharing for the first time yields an id that the stored skill lacks, so it is saved once
      // more with the link. An unchanged id needs no second write.
      if (change.sharedId !== skill.sharedId) store.save({ ...skill, sharedId: change.sharedId })
    } else if (skill.sharedId && (change.result === 'withdrawn' || (change.result === 'failed' && change.gone))) {
      // The shared copy was withdrawn just now or turned out to be gone, so the link to it must
      // not stay on the stored skill.
      store.unlinkShared(skill.sharedId)
    }
    // The editor may have been closed or opened with another draft while the request ran. The
    // comparison by reference keeps this late answer from closing or changing that one.
    if (useSkillEditor.getState().draft !== draft) return
    // The availability is read afresh, since `isHubAvailable` dates from the render in which the
    // save began. If the hub has become unavailable meanwhile, the local save is enough to close.
    if (change.result !== 'failed' || useSkillHub.getState().availability === 'unavailable') return closeSkillEditor()
    // The skill is stored by now, so the next attempt must go on with it.
    openSkillEditor(useSkillsStore.getState().skills.find(({ id }) => id === skill.id) ?? skill)
    // The new draft does not remount the editor, whose key is the user id, so the fields stay and
    // the error set below is shown.
    const key = change.step === 'share' ? 'shareFailed' : 'unshareFailed'
    setError(t(`agentCards.skills.${key}`, { reason: change.error }))
  }

  return (
    <TitledDialog
      open
      onOpenChange={close}
      title={t(draft.id ? 'agentCards.skills.editTitle' : 'agentCards.skills.createTitle')}
    >
      <DialogBody className="skill-editor">
        <Input
          autoFocus
          fullWidth
          label={t('agentCards.skills.name')}
          placeholder={t('agentCards.skills.namePlaceholder')}
          maxLength={SKILL_LIMITS.name}
          value={name}
          onChange={(event) => setName(event.target.value)}
        />
        <SkillBodyFields body={body} />
        {isHubAvailable && <SharingFields draft={draft} sharing={sharing} />}
        {error && (
          <p role="alert" className="skill-editor__error">
            {error}
          </p>
        )}
      </DialogBody>
      <DialogFooter>
        {draft.id && (
          <Button
            variant="danger"
            onClick={() => {
              // The button is rendered only for a draft with an id, which the assertion relies on.
              useSkillsStore.getState().remove(draft.id!)
              closeSkillEditor()
            }}
          >
            {t('agentCards.skills.delete')}
          </Button>
        )}
        <Button variant="secondary" onClick={() => void close()}>
          {t('agentCards.skills.cancel')}
        </Button>
        <Button variant="primary" loading={isRunning} onClick={() => run(save)}>
          {t('agentCards.skills.save')}
        </Button>
      </DialogFooter>
    </TitledDialog>
  )
}

/** The text of a skill with its length and what can be put into it. */
export function SkillBodyFields({ body }: { body: SkillBody }) {
  const { t } = useI18n()
  const stepsRef = useRef<StepEditorHandle>(null)
  // Trimmed and counted as in `save`, so the counter and the check there agree at the limit.
  const length = Array.from(body.text.trim()).length
  return (
    <>
      <StepEditor ref={stepsRef} body={body} />
      <div className="skill-editor__foot">
        <Button
          size="sm"
          variant="ghost"
          title={t('agentCards.skills.insertSlotHint')}
          onClick={() => stepsRef.current!.insert(slotToken())}
        >
          {t('agentCards.skills.insertSlot')}
        </Button>
        <span data-over={length > SKILL_LIMITS.text || undefined}>
          {length}/{SKILL_LIMITS.text}
        </span>
      </div>
      {skillSentences().map(({ label, sentences }) => (
        <div key={label} className="skill-editor__blocks">
          <span>{label}</span>
          <ToggleChips
            aria-label={label}
            options={sentences.map((sentence) => ({
              ...sentence,
              disabled: !body.canAddSentence && !body.hasSentence(sentence.value),
            }))}
            pressed={sentences.map(({ value }) => value).filter((sentence) => body.hasSentence(sentence))}
            onToggle={(sentence) => body.toggleSentence(sentence)}
          />
        </div>
      ))}
      <p className="skill-editor__note">{t('agentCards.skills.limits', { max: SKILL_LIMITS.skills })}</p>
    </>
  )
}

/** Whether the skill shall be shared, and with which summary. The shared copy's own is loaded unless the user writes. */
function useSharing({ sharedId }: SkillDraft) {
  const [share, setShare] = useState(!!sharedId)
  // Undefined means that the user has not written a summary. An emptied field is '' instead, which
  // still wins over the loaded summary and counts as touched.
  const [typed, setTyped] = useState<string>()
  const [loaded, setLoaded] = useState('')
  const refreshHot = useSkillHub((hub) => hub.refreshHot)
  // React takes what an effect returns for its cleanup, so `void` drops the result of the call.
  useEffect(() => void refreshHot(), [refreshHot])
  useEffect(() => {
    if (!sharedId) return undefined
    const abort = new AbortController()
    communitySkills.get(sharedId, abort.signal).then(
      ({ summary }) => setLoaded(summary),
      (error: unknown) => {
        // Only a copy that is known to be gone loses its link. After an abort or another failure
        // the link and the checkbox stay as they are.
        if (abort.signal.aborted || !isSkillGone(error)) return
        useSkillsStore.getState().unlinkShared(sharedId)
        setShare(false)
      },
    )
    return () => abort.abort()
  }, [sharedId])
  return { share, setShare, summary: typed ?? loaded, setSummary: setTyped, summaryTouched: typed !== undefined }
}

function SharingFields({ draft, sharing }: { draft: SkillDraft; sharing: ReturnType<typeof useSharing> }) {
  const { t } = useI18n()
  // Read from the store and not from the draft, so the hint follows when the link is removed while
  // the editor is open.
  const isShared = useSkillsStore(({ skills }) => !!skills.find(({ id }) => id === draft.id)?.sharedId)
  const hint = !isShared ? 'shareHint' : sharing.share ? 'shared' : 'unshare'
  return (
    <>
      <Checkbox
        label={t('agentCards.skills.share')}
        hint={t(`agentCards.skills.${hint}`)}
        checked={sharing.share}
        onChange={({ target }) => sharing.setShare(target.checked)}
      />
      {sharing.share && (
        <Input
          fullWidth
          label={t('agentCards.skills.shareSummary')}
          maxLength={SKILL_LIMITS.summary}
          value={sharing.summary}
          onChange={(event) => sharing.setSummary(event.target.value)}
        />
      )}
    </>
  )
}
