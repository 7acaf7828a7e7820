/*
 * Draws a bar with one segment per industry, and below it chips for the first few that filter by
 * industry. The parent holds the selection: a press only reports the new choice, and the segments
 * of the other industries are then dimmed. What the chips leave out is summed up in one line.
 */
import { useI18n } from '#app/i18n/useI18n.ts'
import { ToggleChips } from '#app/kit/form/choice/Chips.tsx'
import { useBoardNames } from '#market-data/reference/boardNames.ts'
import { formatFlowAmount, type SectorWeight } from './sectorShares.ts'
import './SectorShareBar.css'

const NAMED_SECTORS = 6
/**
 * Segments beyond this count reuse the colors from the start. Chips use their index as it is, so
 * `NAMED_SECTORS` must not exceed this, or a chip's color would differ from its segment's.
 */
const COLORS = 6

interface SectorShareBarProps {
  /** The largest first. */
  shares: readonly SectorWeight[]
  /**
   * The name as it stands in `shares`, not the translated one. Null dims nothing.
   */
  selected: string | null
  /**
   * Gets null when the selected chip is pressed again.
   */
  onSelect: (name: string | null) => void
}

/** How the holdings' value splits over industries. A press shows one of them alone. */
export function SectorShareBar({ shares, selected, onSelect }: SectorShareBarProps) {
  const { t } = useI18n()
  const boardNameOf = useBoardNames()
  // Must stay below the hooks, which React needs to run in the same order on each render.
  if (shares.length === 0) return null
  // Summed before rounding: three sectors of 1.4 show as 4%, not as 3%.
  const others = shares.slice(NAMED_SECTORS).reduce((sum, { weight }) => sum + weight, 0)
  return (
    <section className="sector-bar">
      <div aria-hidden>
        {shares.map(({ name, weight }, index) => (
          <i
            key={name}
            style={{ flexGrow: weight }}
            data-color={index % COLORS}
            data-dimmed={(selected !== null && selected !== name) || undefined}
          />
        ))}
      </div>
      <ToggleChips
        aria-label={t('holdingDay.view.sectorsAria')}
        options={shares.slice(0, NAMED_SECTORS).map(({ name, weight, flow }, index) => ({
          value: name,
          label: (
            <>
              <i data-color={index} /> {boardNameOf(name)} {Math.round(weight)}%
              {flow !== null && ` ${flow >= 0 ? '↑' : '↓'}${formatFlowAmount(flow)}`}
            </>
          ),
        }))}
        pressed={selected === null ? [] : [selected]}
        onToggle={(name) => onSelect(name === selected ? null : name)}
      />
      {others > 0 && <small>{t('holdingDay.view.sectorsOther', { pct: Math.round(others) })}</small>}
    </section>
  )
}
