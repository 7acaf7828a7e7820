/*
 * Derives every layout fact from the window's size, the screen's size and touch input, without
 * reading the page. Width alone picks the named classes, while the screen's short side separates
 * phones from larger devices. The device kind and orientation then decide the panel and toolbar
 * sizes.
 */
import { isLargerThanPhone, isTabletSized, type Size } from './deviceKind.ts'

/** Each class with the width in CSS px from which it holds. */
const BREAKPOINTS = [
  ['xs', 0],
  ['sm', 480],
  ['md', 768],
  ['lg', 1024],
  ['xl', 1440],
] as const
const DENSITIES = [
  ['compact', 0],
  ['standard', 1280],
  ['spacious', 2200],
] as const
const VIEWPORTS = [
  ['narrow', 0],
  ['regular', 1024],
  ['wide', 1920],
] as const

/** The media query of a window in which the workbench folds into its narrow frame. */
export const NARROW_WINDOW = '(width < 768px)'

export interface ViewportLayout extends Size {
  breakpoint: (typeof BREAKPOINTS)[number][0]
  density: (typeof DENSITIES)[number][0]
  viewport: (typeof VIEWPORTS)[number][0]
  isCompact: boolean
  isTouch: boolean
  isMobile: boolean
  isTablet: boolean
  isDesktop: boolean
  isLandscape: boolean
  panelWidth: number
  toolbarHeight: number
  chartPadding: number
  showLabels: boolean
  collapsedItems: boolean
}

export function describeViewport(size: Size, screen: Size, isTouch: boolean): ViewportLayout {
  const { width, height } = size
  const breakpoint = classify(BREAKPOINTS, width)
  // Compact depends on width only: a 700 px window with a mouse is compact and still counts as a
  // desktop.
  const isCompact = breakpoint === 'xs' || breakpoint === 'sm'
  const isLargeScreen = isLargerThanPhone(size, screen)
  const isMobile = isTouch && !isLargeScreen
  const isTablet = isTabletSized(width, isTouch, isLargeScreen)
  // Taken from the window, not the screen, and a square window counts as upright.
  const isLandscape = width > height
  return {
    width,
    height,
    breakpoint,
    density: classify(DENSITIES, width),
    viewport: classify(VIEWPORTS, width),
    isCompact,
    isTouch,
    isMobile,
    isTablet,
    isDesktop: !isMobile && !isTablet,
    isLandscape,
    ...frameSizes({ width, isMobile, isTablet, isLandscape }),
    chartPadding: isCompact ? 2 : isTablet ? 4 : 8,
    showLabels: !isCompact,
    collapsedItems: isCompact,
  }
}

/**
 * Classes must be in ascending order and begin at 0, so that the last match is the widest and one
 * is found for any width. For example, 1269 gives `compact` and 1280 gives `standard`.
 */
function classify<Name>(classes: readonly (readonly [Name, number])[], width: number): Name {
  return classes.findLast(([, fromPx]) => width >= fromPx)![0]
}

function frameSizes({
  width,
  isMobile,
  isTablet,
  isLandscape,
}: Pick<ViewportLayout, 'width' | 'isMobile' | 'isTablet' | 'isLandscape'>) {
  // An upright phone's panel fills the window: 390 × 844 gives 390, but 844 × 390 gives 280.
  if (isMobile) return isLandscape ? { panelWidth: 280, toolbarHeight: 24 } : { panelWidth: width, toolbarHeight: 28 }
  if (isTablet) return { panelWidth: isLandscape ? 280 : 260, toolbarHeight: 36 }
  return { panelWidth: 280, toolbarHeight: 38 }
}
