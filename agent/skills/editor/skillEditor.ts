import { create } from 'zustand'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import type { SkillDraft } from '#agent/skills/SkillsStore.ts'

/** The page has one editor. Null while it is closed. */
export const useSkillEditor = create<{ draft: SkillDraft | null }>(() => ({ draft: null }))
onStartFresh(() => useSkillEditor.setState({ draft: null }))

export function openSkillEditor(draft: SkillDraft = { name: '', text: '' }): void {
  useSkillEditor.setState({ draft })
}

export function closeSkillEditor(): void {
  useSkillEditor.setState({ draft: null })
}
