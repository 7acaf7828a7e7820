/*
 * Holds large icons as elements that are created once, when the module loads, and shared by
 * whatever shows them.
 */
import { Bell, ChartCandlestick, Folder, List, Lock, Search } from 'lucide-react'
import { Icon } from './Icon.tsx'

export const emptyStateIcons = {
  chart: <Icon icon={ChartCandlestick} size="lg" />,
  search: <Icon icon={Search} size="lg" />,
  lock: <Icon icon={Lock} size="lg" />,
  folder: <Icon icon={Folder} size="lg" />,
  bell: <Icon icon={Bell} size="lg" />,
  list: <Icon icon={List} size="lg" />,
}
