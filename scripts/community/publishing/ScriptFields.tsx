/*
 * Draws the inputs with which a script is described, for publishing and for later editing alike.
 * It keeps no state: values come from the form it is given, and edits go back as small patches
 * through change. Tags are the exception, as they pass through addTag and removeTag, which hold
 * the rules for the list.
 */
import type { KeyboardEvent } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Badge } from '#app/kit/button/Badge.tsx'
import { Segmented } from '#app/kit/form/choice/Segmented.tsx'
import { Switch } from '#app/kit/form/choice/Switch.tsx'
import { Input } from '#app/kit/form/field/Input.tsx'
import { Select } from '#app/kit/form/field/Select.tsx'
import { Textarea } from '#app/kit/form/field/Textarea.tsx'
import { isComposingKeyEvent } from '#app/kit/interaction/keyEvents.ts'
import { COMMUNITY_LIMITS, LICENSES, VISIBILITIES } from '#packages/core/wire/community.ts'
import { LICENSE_LABEL_KEYS } from '#scripts/community/communityLabels.ts'
import type { ScriptForm } from './scriptForm.ts'

export function ScriptFields({ form: { fields, change, addTag, removeTag } }: { form: ScriptForm }) {
  const { t } = useI18n()
  const { titleLength, descriptionLength, contactLength, tags: maxTags, tagLength } = COMMUNITY_LIMITS
  // Builds the props that the four text inputs have in common. The name does three jobs: it picks
  // the label's translation key, the field that is read and the field that is patched. So 'title'
  // reads fields.title and sends { title: … }, and a new name needs both a form field and a label
  // under the same word.
  const textOf = (name: 'title' | 'description' | 'authorContact' | 'tagInput', maxLength: number) => ({
    fullWidth: true,
    maxLength,
    label: t(`accountUi.community.editor.${name}`),
    value: fields[name],
    // The event is typed by the one part used here, so the same handler fits the input and the
    // textarea.
    onChange: (event: { target: { value: string } }) => change({ [name]: event.target.value }),
    // A saved script may bring a longer text than the field lets anybody type.
    error: fields[name].length > maxLength ? t('accountUi.community.editor.tooLong', { max: maxLength }) : undefined,
  })
  // Enter also confirms a composition in an input method, as when typing Japanese. That key press
  // must not add the half-finished text as a tag.
  const addOnEnter = (event: KeyboardEvent) => event.key === 'Enter' && !isComposingKeyEvent(event) && addTag()
  // The licence is picked by position, which works because the options are mapped from LICENSES
  // without sorting or filtering. A placeholder placed in front would shift each choice by one.
  // Tags use their own text both as the key and as the handle for removal.
  return (
    <div className="community-section">
      <Input {...textOf('title', titleLength)} />
      <Textarea {...textOf('description', descriptionLength)} rows={3} />
      <Input {...textOf('authorContact', contactLength)} />
      <Input
        {...textOf('tagInput', tagLength)}
        placeholder={t('accountUi.community.editor.tagPlaceholder', { max: maxTags })}
        onKeyDown={addOnEnter}
      />
      {fields.tags.length > 0 && (
        <div className="community-line">
          {fields.tags.map((tag) => (
            <Badge
              key={tag}
              kind="filter"
              removeLabel={t('accountUi.community.editor.removeTag', { tag })}
              onRemove={() => removeTag(tag)}
            >
              {tag}
            </Badge>
          ))}
        </div>
      )}
      <div className="community-line">
        <Segmented
          aria-label={t('accountUi.community.editor.visibility')}
          options={VISIBILITIES.map((value) => ({ value, label: t(`accountUi.community.visibility.${value}`) }))}
          value={fields.visibility}
          onChange={(visibility) => change({ visibility })}
        />
        <Select
          aria-label={t('accountUi.community.editor.license')}
          options={LICENSES.map((value) => ({ value, label: t(LICENSE_LABEL_KEYS[value]) }))}
          value={fields.license}
          onChange={(event) => change({ license: LICENSES[event.target.selectedIndex] })}
        />
        <Switch
          className="community-line__end"
          label={t('accountUi.community.editor.sourceVisible')}
          checked={fields.sourceVisible}
          onChange={(event) => change({ sourceVisible: event.target.checked })}
        />
      </div>
      <p className="community-note">
        {t(
          fields.sourceVisible
            ? 'accountUi.community.editor.sourceOpenHint'
            : 'accountUi.community.editor.sourceClosedHint',
        )}
      </p>
    </div>
  )
}
