/*
 * Edits one condition of a screen in two steps: `FieldPicker` chooses what it is about, then a
 * form asks for names, a number or range, or days, according to the target. A condition that
 * exists already skips the first step. The form is kept as typed text and choices, and becomes a
 * `ScreenEdit` only on apply; if that fails, the editor stays open and shows the errors.
 * `ScreenHeader` also serves the launcher.
 */
import { Check, ChevronLeft } from 'lucide-react'
import { useState, type ReactNode } from 'react'
import type { ScreenEdit, UniverseKey } from '#agent/screener/screenChips.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { CloseIcon, Icon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { ErrorLine } from '#app/kit/status/ErrorLine.tsx'
import { SCREEN_GROUPS, type ScreenCatalog } from '#packages/core/screen/ScreenAnswer.ts'
import {
  namesFieldOf,
  screenEditFromForm,
  screenFormFromTarget,
  targetTitleOf,
  type EditorInitial,
  type EditorTarget,
} from './screenForm.ts'
import { ScreenNamesPicker } from './ScreenNamesPicker.tsx'
import { useScrollStateTracker } from './useScrollStateTracker.ts'
import { DaysInput, ScreenValueEditor } from './ScreenValueEditor.tsx'

interface ScreenConditionEditorProps {
  catalog: ScreenCatalog
  /** Undefined for a new condition, which begins with the choice of its field. */
  initial: EditorInitial | undefined
  /** These settings have a chip already. */
  universeTaken: ReadonlySet<UniverseKey>
  issue?: string | undefined
  /**
   * Gets a complete edit, either from the form or straight from the picker for a setting that
   * needs no value.
   */
  onApply: (edit: ScreenEdit) => void
  onCancel: () => void
}

export function ScreenConditionEditor(props: ScreenConditionEditorProps) {
  const { catalog, initial, issue, onApply, onCancel } = props
  const { t } = useI18n()
  // Target and form are taken from `initial` at mounting only. Another condition needs a new
  // mount, which it gets because the chips stand in between.
  const [target, setTarget] = useState(() => targetOf(initial, catalog))
  const [form, setForm] = useState(() => screenFormFromTarget(initial))
  // False until an apply fails, so that a form just opened does not complain about empty inputs.
  const [showsErrors, setShowsErrors] = useState(false)
  if (!target) {
    // The form starts afresh with each choice, so what was typed for one field does not carry over
    // to the next after going back.
    const choose = (next: EditorTarget) => {
      setForm(screenFormFromTarget(undefined))
      setTarget(next)
    }
    return <FieldPicker {...props} onChoose={choose} />
  }
  // Decides between the forms: with a names field the choice is made from a list, otherwise a
  // number is typed.
  const namesField = namesFieldOf(target)
  // Changes are laid over the form of this render, so ones that belong together have to go in a
  // single `update` call.
  const editing = { form, update: (changes: Partial<typeof form>) => setForm({ ...form, ...changes }), showsErrors }
  function apply(): void {
    // No edit means that the form cannot be applied as it stands. The `!` is needed because a
    // function declaration does not keep the narrowing from the check above.
    const edit = screenEditFromForm(target!, form, namesField)
    if (edit) onApply(edit)
    else setShowsErrors(true)
  }
  return (
    <form
      className="screen-editor"
      onSubmit={(event) => {
        event.preventDefault()
        apply()
      }}
    >
      <ScreenHeader
        title={targetTitleOf(target, catalog) ?? t('chartAgentScreen.editor.excludeNew')}
        onBack={initial ? undefined : () => setTarget(undefined)}
      />
      {namesField ? (
        <ScreenNamesPicker {...editing} names={catalog.names[namesField]} canExclude={target.kind === 'field'} />
      ) : target.kind === 'field' ? (
        <ScreenValueEditor {...editing} unit={target.field.unit} />
      ) : (
        <DaysInput {...editing} />
      )}
      {issue && <ErrorLine>{issue}</ErrorLine>}
      <footer>
        <Button onClick={onCancel}>{t('chartAgent.common.cancel')}</Button>
        <Button type="submit" variant="primary">
          {t('chartAgentScreen.editor.apply')}
        </Button>
      </footer>
    </form>
  )
}

/**
 * Finds what an existing condition is about. The result is undefined for a new condition, and also
 * when the catalogue does not have the condition's field; both lead to the picker.
 */
function targetOf(initial: EditorInitial | undefined, { fields }: ScreenCatalog): EditorTarget | undefined {
  if (initial?.kind === 'universe') return { kind: 'universe', key: initial.key }
  const field = initial && fields.find(({ id }) => id === initial.node.field)
  return field && { kind: 'field', field }
}

/**
 * The first step for a new condition. Only `excludeNewDays` among the settings needs a number and
 * goes on to the form; the others are applied at once with `true`. A setting already in use is
 * disabled and ticked, while fields can be picked again, for instance to give P/E both a range and
 * a rank.
 */
function FieldPicker({
  catalog: { fields, universe },
  universeTaken,
  onApply,
  onCancel,
  onChoose,
}: ScreenConditionEditorProps & { onChoose: (target: EditorTarget) => void }) {
  const { t } = useI18n()
  // From the catalogue's keys to the names of the messages, which differ for `excludeNewDays`.
  const settings = {
    excludeSt: 'excludeSt',
    excludeNewDays: 'excludeNew',
    includeSuspended: 'includeSuspended',
  } as const
  return (
    <div className="screen-editor">
      <ScreenHeader title={t('chartAgentScreen.editor.add')} onClose={onCancel} />
      <div ref={useScrollStateTracker()} className="screen-editor__fields">
        {universe.length > 0 && (
          <Group label={t('chartAgentScreen.editor.group.scope')}>
            {universe.map((key) => (
              <button
                key={key}
                type="button"
                className="screen-row"
                disabled={universeTaken.has(key)}
                onClick={() =>
                  key === 'excludeNewDays'
                    ? onChoose({ kind: 'universe', key })
                    : onApply({ kind: 'universe', key, value: true })
                }
              >
                {t(`chartAgentScreen.editor.${settings[key]}`)}
                {universeTaken.has(key) && <Icon icon={Check} size="sm" />}
              </button>
            ))}
          </Group>
        )}
        {SCREEN_GROUPS.map((group) => {
          // Groups come in the order of `SCREEN_GROUPS`, and one without fields in this catalogue
          // gets no heading.
          const members = fields.filter((field) => field.group === group)
          if (members.length === 0) return null
          return (
            <Group key={group} label={t(`chartAgentScreen.editor.group.${group}`)}>
              {members.map((field) => (
                <button
                  key={field.id}
                  type="button"
                  className="screen-row"
                  title={field.note}
                  onClick={() => onChoose({ kind: 'field', field })}
                >
                  {field.labelZh}
                  {field.unit && <small aria-hidden>{field.unit}</small>}
                </button>
              ))}
            </Group>
          )
        })}
      </div>
    </div>
  )
}

function Group({ label, children }: { label: string; children: ReactNode }) {
  return (
    <section role="group" aria-label={label}>
      <h4>{label}</h4>
      {children}
    </section>
  )
}

/**
 * Each handler brings its own button: without `onBack` or `onClose` that button is left out.
 */
interface ScreenHeaderProps {
  title: string
  onBack?: (() => void) | undefined
  onClose?: () => void
}

export function ScreenHeader({ title, onBack, onClose }: ScreenHeaderProps) {
  const { t } = useI18n()
  return (
    <header className="screen-header">
      {onBack && (
        <IconButton
          size="sm"
          icon={<Icon icon={ChevronLeft} size="sm" />}
          aria-label={t('chartAgentScreen.editor.back')}
          onClick={onBack}
        />
      )}
      <h3>{title}</h3>
      {onClose && <IconButton size="sm" icon={<CloseIcon />} aria-label={t('common.close')} onClick={onClose} />}
    </header>
  )
}
