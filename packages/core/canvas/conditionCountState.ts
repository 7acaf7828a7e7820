/*
 * Decides what one condition's row shows, from the condition itself, its field in the catalog and
 * the latest sample, in that order of precedence.
 */
import type { ConditionLeaf } from './conditions.ts'
import type { CatalogField } from './FieldCatalog.ts'
import type { SampleCond } from './ReviewCanvas.ts'

/** What a condition's row can say about how many stocks it lets through. */
export type ConditionCountState =
  | { kind: 'pending' | 'off' | 'column' | 'loading' | 'runtime' }
  | { kind: 'ok'; alone: number; cumulative: number | null; missing: number }
  /** Only a whole run can tell how many pass it by itself. */
  | { kind: 'perSymbol'; cumulative: number | null }
  | { kind: 'unavailable'; note: string }

export function conditionCountState(
  { disabled, role }: ConditionLeaf,
  field: CatalogField | undefined,
  sampled: SampleCond | undefined,
): ConditionCountState {
  // For such a field the count by itself is withheld even when a sample carries one.
  const isPerSymbol = field?.status === 'per_symbol'
  // Comes before the condition's own switches, so a disabled condition on a pending field still
  // shows as pending.
  if (field?.status === 'pending') return { kind: 'pending' }
  if (disabled) return { kind: 'off' }
  if (role === 'column') return { kind: 'column' }
  // Without a sample, a field counted per symbol already has its final kind; others wait.
  if (!sampled) return isPerSymbol ? { kind: 'perSymbol', cumulative: null } : { kind: 'loading' }
  const { status, alone, cumulative, missing, note } = sampled
  switch (status) {
    case 'ok':
      // Without a count of its own a condition can't be "ok", but its cumulative count is kept.
      return isPerSymbol || alone === null
        ? { kind: 'perSymbol', cumulative }
        : { kind: 'ok', alone, cumulative, missing }
    case 'per_symbol':
      return { kind: 'perSymbol', cumulative }
    case 'runtime_only':
      return { kind: 'runtime' }
    case 'pending':
      return { kind: 'pending' }
    case 'disabled':
      return { kind: 'off' }
    case 'unavailable':
      return { kind: 'unavailable', note }
  }
}
