/*
 * Keeps the user's skills and persists them between visits. Saving trims and checks a draft, then
 * replaces the skill with its id or puts a new one in front. Only the list is stored, and what
 * comes back from storage is normalized before it joins the state.
 */
import { create } from 'zustand'
import { persist } from 'zustand/middleware'
import { fieldsOf } from '#packages/core/records/readFields.ts'
import { withoutUndefined } from '#packages/core/records/withoutUndefined.ts'
import { SKILL_LIMITS } from '#packages/core/wire/communitySkills.ts'
import { registerUserStore, userStoreOptions } from '#state/persistence/userStores.ts'
import { normalizeSavedTextItems, type SavedTextItem } from './savedTexts.ts'

/** A question that the user has written once and asks of many instruments. */
export type Skill = SavedTextItem

/**
 * Without an id the draft is a new skill.
 */
export type SkillDraft = Omit<Skill, 'id' | 'updatedAt'> & { id?: string }

interface SkillsState {
  /** The newest first. */
  skills: Skill[]
  save: (draft: SkillDraft) => 'saved' | 'full' | 'invalid'
  remove: (id: string) => void
  /**
   * Cuts the tie to a shared skill and keeps the user's copy.
   */
  unlinkShared: (sharedId: string) => void
}

const lengthOf = (text: string) => Array.from(text).length

export const useSkillsStore = create<SkillsState>()(
  persist(
    (set, get) => ({
      skills: [],
      save(draft) {
        const { skills } = get()
        const [name, text] = [draft.name.trim(), draft.text.trim()]
        const fits = lengthOf(name) <= SKILL_LIMITS.name && lengthOf(text) <= SKILL_LIMITS.text
        if (!name || !text || !fits) return 'invalid'
        // A draft whose id is no longer in the list counts as new: it goes to the front under its
        // old id.
        const known = skills.find(({ id }) => id === draft.id)
        // The limit holds for additions only, so a full list can still be edited.
        if (!known && skills.length >= SKILL_LIMITS.skills) return 'full'
        const skill = withoutUndefined<Skill>({
          ...known,
          ...draft,
          id: draft.id ?? crypto.randomUUID(),
          name,
          text,
          updatedAt: Date.now(),
        })
        // An edited skill keeps its place, even though its updatedAt is newer.
        set({ skills: known ? skills.map((other) => (other === known ? skill : other)) : [skill, ...skills] })
        return 'saved'
      },
      remove: (id) => set({ skills: get().skills.filter((skill) => skill.id !== id) }),
      unlinkShared: (sharedId) =>
        set({
          skills: get().skills.map((skill) => {
            if (skill.sharedId !== sharedId) return skill
            const { sharedId: _sharedId, ...rest } = skill
            return { ...rest, updatedAt: Date.now() }
          }),
        }),
    }),
    {
      ...userStoreOptions<{ skills: Skill[] }>('agent-skills-storage'),
      // The functions stay out of storage.
      partialize: ({ skills }) => ({ skills }),
      version: 1,
      merge: (stored, state) => ({ ...state, skills: normalizeSavedTextItems(fieldsOf(stored)['skills']) }),
    },
  ),
)

registerUserStore(useSkillsStore)
