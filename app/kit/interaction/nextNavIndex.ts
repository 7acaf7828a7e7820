export interface NavOptions {
  orientation?: 'vertical' | 'horizontal'
  loop?: boolean
}

const ARROWS = {
  vertical: { next: 'ArrowDown', previous: 'ArrowUp' },
  horizontal: { next: 'ArrowRight', previous: 'ArrowLeft' },
}

/** Where a key moves in a list, or nothing if it is no navigation key. An index of -1 means that no item is active. */
export function nextNavIndex(
  index: number,
  count: number,
  key: string,
  { orientation = 'vertical', loop = true }: NavOptions = {},
): number | undefined {
  if (count <= 0) return undefined
  const last = count - 1
  switch (key) {
    case ARROWS[orientation].next:
      return index < last ? Math.max(0, index + 1) : loop ? 0 : last
    case ARROWS[orientation].previous:
      return index > 0 ? index - 1 : loop ? last : 0
    case 'Home':
      return 0
    case 'End':
      return last
    default:
      return undefined
  }
}
