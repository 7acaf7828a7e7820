/*
 * Toggles a `FieldPicker` anchored to the button and hands the chosen field or ready-made
 * condition to the owner. The picker is mounted only while open, so each opening starts with an
 * empty search. Its catalog, mode and group pass through untouched, while both callbacks are
 * wrapped so that a choice also closes it.
 */
import { Plus } from 'lucide-react'
import { useRef, useState } from 'react'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import type { ConditionLeaf } from '#packages/core/canvas/conditions.ts'
import type { CatalogField, FieldCatalog } from '#packages/core/canvas/FieldCatalog.ts'
import { FieldPicker } from './FieldPicker.tsx'

interface AddFieldButtonProps {
  label: string
  catalog: FieldCatalog
  mode: 'add' | 'gate'
  /** The group to begin with. */
  group?: string | undefined
  onPick: (field: CatalogField) => void
  /** Only where a ready-made condition can be taken. */
  onQuick?: (leaf: ConditionLeaf) => void
}

/** Stands below a list of conditions, and adds one. */
export function AddFieldButton({ label, onPick, onQuick, ...picker }: AddFieldButtonProps) {
  const anchor = useRef<HTMLButtonElement>(null)
  const [isPicking, setPicking] = useState(false)
  return (
    <>
      <Button
        ref={anchor}
        variant="ghost"
        size="sm"
        icon={<Icon icon={Plus} size="sm" />}
        aria-expanded={isPicking}
        onClick={() => setPicking(!isPicking)}
      >
        {label}
      </Button>
      {isPicking && (
        <FieldPicker
          {...picker}
          anchorRef={anchor}
          onPick={(field) => {
            setPicking(false)
            onPick(field)
          }}
          {...(onQuick && {
            // Passed on only when the owner gave `onQuick`, because the picker takes its presence
            // as leave to show the ready-made conditions.
            onQuick: (leaf) => {
              setPicking(false)
              onQuick(leaf)
            },
          })}
          onClose={() => setPicking(false)}
        />
      )}
    </>
  )
}
