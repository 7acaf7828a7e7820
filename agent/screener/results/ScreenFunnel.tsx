/*
 * Builds a table with one row for each step that narrowed the search, taken from the view's
 * `funnel`, and joins to each the count from `relaxations` with the same path. The path ties it
 * all together: it finds the label, the relaxation and the condition to leave out. The component
 * keeps no state; a click hands the path to its owner, who searches again.
 */
import { buildScreenChips, screenPathLabel } from '#agent/screener/screenChips.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import type { ScreenCatalog } from '#packages/core/screen/ScreenAnswer.ts'
import type { ScreenView } from './screenViews.ts'

interface ScreenFunnelProps {
  /** A result without stocks. */
  view: ScreenView
  catalog: ScreenCatalog
  disabled: boolean
  /** Searches again without the condition at this path. */
  onLeaveOut: (path: string) => void
}

/** Why nothing matches: how many stocks each condition has left, and how many there would be without it. */
export function ScreenFunnel({ view, catalog, disabled, onLeaveOut }: ScreenFunnelProps) {
  const { t } = useI18n()
  const { spec, funnel, relaxations, universeRows } = view
  const hasScope = buildScreenChips(spec, catalog).some(({ target }) => target.kind === 'universe')
  // The universe comes first, as its count is what the conditions start from. It has a row only if
  // the spec narrows the universe.
  const steps = [...(hasScope ? [{ path: 'universe', count: universeRows }] : []), ...funnel]
  // The first step at zero is the one that used up the stocks; later zeros merely follow from it.
  // With counts of 12, 0 and 0 the second row is marked.
  const last = steps.find(({ count }) => count === 0)
  return (
    <table className="screen-funnel">
      <thead>
        <tr>
          <th>{t('chartAgentScreen.card.condition')}</th>
          <th>{t('chartAgentScreen.card.left')}</th>
          <th>{t('chartAgentScreen.card.without')}</th>
        </tr>
      </thead>
      <tbody>
        {steps.map((step) => {
          const { path, count } = step
          // A path without a relaxation counts as 0, so it gets no button.
          const without = relaxations.find((relaxation) => relaxation.path === path)?.count ?? 0
          return (
            <tr key={path} data-last={step === last || undefined}>
              <td>{screenPathLabel(spec, path, catalog)}</td>
              <td>{count}</td>
              <td>
                {without > 0 ? (
                  <Button size="xs" disabled={disabled} onClick={() => onLeaveOut(path)}>
                    {t('chartAgentScreen.card.show', { count: without })}
                  </Button>
                ) : (
                  // Without its only condition a search would find everything.
                  path !== 'universe' && funnel.length > 1 && 0
                )}
              </td>
            </tr>
          )
        })}
      </tbody>
    </table>
  )
}
