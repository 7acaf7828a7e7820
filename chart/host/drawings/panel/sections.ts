// What the properties panel shows for which drawing. A tool with settings of its own adds a row.
import type { ComponentType } from 'react'
import type { DrawingType } from '#chart/drawings/catalogue/drawingTypes.ts'
import type { DrawingObject } from '#chart/drawings/model/DrawingObject.ts'
import { lineFieldsOf } from '#chart/drawings/style/drawingColor.ts'
import { canSaveLook } from '#chart/drawings/style/toolDefaults.ts'
import type { SectionProps } from './controls.tsx'
import { LevelBandsSection, LevelsSection } from './LevelsSection.tsx'
import { CoordinatesSection, ExtendSection, FillSection, LineSection, TextSection } from './lookSections.tsx'
import { TemplatesSection } from './TemplatesSection.tsx'
import { TimeframesSection } from './TimeframesSection.tsx'
import {
  AngleSection,
  AxisTagSection,
  MidlineSection,
  PositionSection,
  ProfileSection,
  TextBoxSection,
  VwapSection,
} from './toolSections.tsx'

/**
 * The order here is the order in which tabsOf returns the tabs. A new name extends PanelTab too,
 * but its tab stays out until a row in SECTIONS uses it.
 */
const PANEL_TABS = ['style', 'coordinates', 'timeframes', 'templates'] as const
export type PanelTab = (typeof PANEL_TABS)[number]

/**
 * A row without a condition applies to every drawing.
 */
interface SectionRow {
  tab: PanelTab
  /** Name only the tools that read what the section changes. */
  when?: (drawing: DrawingObject) => boolean
  Section: ComponentType<SectionProps>
}

/**
 * Builds a condition from a list of types. The cast only satisfies the compiler; a type that is
 * not in the list simply gives false.
 */
const isOneOf =
  (...types: DrawingType[]) =>
  ({ type }: DrawingObject) =>
    types.includes(type as DrawingType)

/**
 * Rows are independent and several can match: a parallel channel gets fill, extend and midline,
 * and an anchored VWAP gets its own section and the axis tag. The style rows are kept apart from
 * SECTIONS because the templates row there has to query them.
 */
const STYLE_SECTIONS: readonly SectionRow[] = [
  { tab: 'style', when: (drawing) => lineFieldsOf(drawing).length > 0, Section: LineSection },
  {
    tab: 'style',
    when: isOneOf(
      'rectangle',
      'circle',
      'ellipse',
      'triangle',
      'polygon',
      'parallelChannel',
      'gannBox',
      'rotatedRectangle',
    ),
    Section: FillSection,
  },
  {
    tab: 'style',
    when: isOneOf('trendLine', 'parallelChannel', 'fibRetracement', 'volumeProfileRegion'),
    Section: ExtendSection,
  },
  { tab: 'style', when: isOneOf('parallelChannel'), Section: MidlineSection },
  { tab: 'style', when: isOneOf('fibRetracement', 'fibExtension'), Section: LevelBandsSection },
  { tab: 'style', when: ({ fibLevels }) => !!fibLevels, Section: LevelsSection },
  { tab: 'style', when: isOneOf('longPosition', 'shortPosition'), Section: PositionSection },
  { tab: 'style', when: isOneOf('volumeProfileRegion'), Section: ProfileSection },
  { tab: 'style', when: isOneOf('anchoredVwap'), Section: VwapSection },
  {
    tab: 'style',
    when: isOneOf('horizontalLine', 'horizontalRay', 'verticalLine', 'anchoredVwap'),
    Section: AxisTagSection,
  },
  { tab: 'style', when: isOneOf('trendAngle'), Section: AngleSection },
  { tab: 'style', when: ({ text }) => text !== undefined, Section: TextSection },
  { tab: 'style', when: isOneOf('text'), Section: TextBoxSection },
]

/**
 * Coordinates and timeframes have no condition, so those two tabs are there for every drawing.
 */
export const SECTIONS: readonly SectionRow[] = [
  ...STYLE_SECTIONS,
  { tab: 'coordinates', Section: CoordinatesSection },
  { tab: 'timeframes', Section: TimeframesSection },
  // A measurement has no look that could be saved.
  {
    tab: 'templates',
    // Besides a type whose look can be saved, this needs at least one style section that applies.
    // A style row without a condition would count as not applying here, so each of them should
    // have one.
    when: (drawing) => canSaveLook(drawing.type) && STYLE_SECTIONS.some(({ when }) => when?.(drawing)),
    Section: TemplatesSection,
  },
]

/** Leaves out the tabs that would be empty. */
export function tabsOf(drawing: DrawingObject): PanelTab[] {
  // Here a missing condition counts as a match, and one matching row is enough to keep the tab.
  return PANEL_TABS.filter((name) => SECTIONS.some(({ tab, when }) => tab === name && (!when || when(drawing))))
}
