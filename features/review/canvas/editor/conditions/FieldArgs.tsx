/*
 * Renders one number input for each parameter that the catalog lists for a field, and hands back
 * the whole reference with new args on a commit.
 */
import { useI18n } from '#app/i18n/useI18n.ts'
import type { FieldRef } from '#packages/core/canvas/conditions.ts'
import type { CatalogField } from '#packages/core/canvas/FieldCatalog.ts'
import { CanvasNumberInput } from './CanvasNumberInput.tsx'

interface FieldArgsProps<Ref extends Pick<FieldRef, 'args'>> {
  field: CatalogField | undefined
  value: Ref
  onChange: (value: Ref) => void
}

/** The parameters of a field, such as the period of an average. */
export function FieldArgs<Ref extends Pick<FieldRef, 'args'>>({ field, value, onChange }: FieldArgsProps<Ref>) {
  const { t } = useI18n()
  // Without a field nothing is rendered. A commit rebuilds args from the parameter list, so gaps
  // get their defaults: args [] with the defaults 5 and 10 becomes [5, 20] when the second is set
  // to 20.
  return field?.params.map((param, index) => (
    <CanvasNumberInput
      key={index}
      width="sm"
      step={1}
      min={param.min}
      max={param.max}
      label={t('aiCanvasEdit.cond.paramAria', { name: field.name, param: param.label })}
      value={value.args[index] ?? param.default}
      onCommit={(number) =>
        onChange({
          ...value,
          args: field.params.map((one, at) => (at === index ? number : (value.args[at] ?? one.default))),
        })
      }
    />
  ))
}
