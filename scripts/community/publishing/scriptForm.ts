// The state of the two forms in which an author describes a script: the one that publishes it, and the one that edits it.
import { useReducer } from 'react'
import { t } from '#app/i18n/i18n.ts'
import { listTexts } from '#app/i18n/joinTexts.ts'
import { isSameJson } from '#packages/core/records/isSameJson.ts'
import { COMMUNITY_LIMITS, type PublishedFields } from '#packages/core/wire/community.ts'
import { useUnsavedContent } from '#services/updates/useUnsavedContent.ts'

/**
 * Adds what exists only while editing. The typed tag may still become part of the published tags;
 * the changelog and the open state of the code section never enter the published fields.
 */
interface FormFields extends PublishedFields {
  tagInput: string
  changelog: string
  showCodeUpdate: boolean
}

export type ScriptForm = ReturnType<typeof useScriptForm>

export function useScriptForm(script: Partial<PublishedFields>) {
  // Patches are merged over the previous fields, so callers send just what changed. React uses the
  // script for the starting values once; a later script prop does not overwrite what was typed.
  const [fields, change] = useReducer(
    (before: FormFields, patch: Partial<FormFields>) => ({ ...before, ...patch }),
    script,
    startingFieldsOf,
  )
  // Both sides pass through the same clean-up, so mere outer spaces in the title are no change:
  // 'Trend ' equals 'Trend'. The comparison uses the current script, so a script updated to match
  // the fields makes the form unchanged again.
  const isChanged = !isSameJson(publishedFieldsOf(fields), publishedFieldsOf(startingFieldsOf(script)))
  // The changelog is tested separately because it is not among the published fields compared
  // above.
  useUnsavedContent(isChanged || fields.changelog !== '', {
    reason: 'script-description',
    description: t('accountUi.community.editor.unsaved'),
  })
  return {
    fields,
    change,
    addTag: () => {
      // An unchanged array means that nothing was added. The input is then left as typed, not
      // emptied.
      const tags = withTypedTag(fields)
      if (tags !== fields.tags) change({ tags, tagInput: '' })
    },
    removeTag: (tag: string) => change({ tags: fields.tags.filter((other) => other !== tag) }),
  }
}

/** A tag that is typed but not yet added is sent too. */
export function publishedFieldsOf(fields: FormFields): PublishedFields {
  const { title, description, authorContact, visibility, sourceVisible, license } = fields
  const tags = withTypedTag(fields)
  return {
    title: title.trim(),
    description,
    authorContact: authorContact.trim(),
    tags,
    visibility,
    sourceVisible,
    license,
  }
}

/**
 * Defaults replace undefined values only, so false for sourceVisible is kept.
 */
function startingFieldsOf(script: Partial<PublishedFields>): FormFields {
  const { title = '', description = '', authorContact = '', tags = [] } = script
  const { visibility = 'public', sourceVisible = true, license = 'study-only' } = script
  const published = { title, description, authorContact, tags, visibility, sourceVisible, license }
  return { ...published, tagInput: '', changelog: '', showCodeUpdate: false }
}

/**
 * Returns the very same array if the text is blank, the list is full or the tag is present; addTag
 * relies on that identity. With room left, ['a'] and ' b ' give ['a', 'b']. The comparison is
 * case-sensitive, so 'A' would be added beside 'a'.
 */
function withTypedTag({ tags, tagInput }: FormFields): string[] {
  const tag = tagInput.trim()
  return !tag || tags.length >= COMMUNITY_LIMITS.tags || tags.includes(tag) ? tags : [...tags, tag]
}

/** Why a script that imports them can't be published, and what helps. */
export function ownLibrariesText(names: readonly string[]): string {
  return t('accountUi.community.publish.ownLibraries', { names: listTexts(names) })
}
