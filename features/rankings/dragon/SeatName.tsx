import { useI18n } from '#app/i18n/useI18n.ts'
import { isAnonymousSeat } from '#packages/core/markets/dragonSeats.ts'
import { seatNameText } from './dragonTexts.ts'

interface SeatNameProps {
  /** As the exchange gives it. */
  name: string
  /** The trader who is known to act through the seat. */
  trader?: string | undefined
  /** Makes the tooltip of the full name. */
  titleOf?: (fullName: string) => string
}

/** Branches and traders keep their Chinese names in every language. */
export function SeatName({ name, trader, titleOf = (fullName) => fullName }: SeatNameProps) {
  const { t } = useI18n()
  const text = trader ?? seatNameText(name, t)
  const isKind = !trader && isAnonymousSeat(name)
  return (
    <span lang={isKind ? undefined : 'zh-CN'} title={titleOf(isKind ? text : name)}>
      {text}
    </span>
  )
}
