import { create } from 'zustand'
import { storeStartsFresh } from '#packages/core/lifetime/startFresh.ts'
import type { SkillDraft } from '#agent/skills/SkillsStore.ts'
import { keepForItsUser } from '#state/persistence/keepForItsUser.ts'

interface SkillEditing {
  /** Null while the editor is closed. */
  draft: SkillDraft | null
  /** The editor writes this with each key, and reads it only when it opens. So a change renders nothing. */
  typed: Partial<Pick<SkillDraft, 'name' | 'text'>>
}

/** The page has one editor. */
export const useSkillEditor = create<SkillEditing>(() => ({ draft: null, typed: {} }))
storeStartsFresh(useSkillEditor)

keepForItsUser<SkillEditing>({
  read: () => (useSkillEditor.getState().draft ? useSkillEditor.getState() : null),
  show: (editing) => (editing ? useSkillEditor.setState(editing) : closeSkillEditor()),
})

export function openSkillEditor(draft: SkillDraft = { name: '', text: '' }): void {
  useSkillEditor.setState({ draft, typed: {} })
}

export function closeSkillEditor(): void {
  useSkillEditor.setState({ draft: null, typed: {} })
}

export function noteTypedSkill({ name, text }: SkillEditing['typed']): void {
  Object.assign(useSkillEditor.getState().typed, { name, text })
}
