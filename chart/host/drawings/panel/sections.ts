/** What the properties panel shows for which drawing. A tool with settings of its own adds a row. */
import type { ComponentType } from 'react'
import type { DrawingType } from '#chart/drawings/catalogue/drawingTypes.ts'
import type { DrawingObject } from '#chart/drawings/model/DrawingObject.ts'
import type { SectionProps } from './controls.tsx'
import { CoordinatesSection, ExtendSection, FillSection, LineSection, TextSection } from './lookSections.tsx'
import { TemplatesSection } from './TemplatesSection.tsx'
import { TimeframesSection } from './TimeframesSection.tsx'

export const PANEL_TABS = ['style', 'coordinates', 'timeframes', 'templates'] as const
export type PanelTab = (typeof PANEL_TABS)[number]

interface SectionRow {
  tab: PanelTab
  /** Name only the tools that read what the section changes. */
  when?: (drawing: DrawingObject) => boolean
  Section: ComponentType<SectionProps>
}

const isOneOf =
  (...types: DrawingType[]) =>
  ({ type }: DrawingObject) =>
    types.includes(type as DrawingType)

export const SECTIONS: readonly SectionRow[] = [
  { tab: 'style', Section: LineSection },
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
  { tab: 'style', when: ({ text }) => text !== undefined, Section: TextSection },
  { tab: 'coordinates', Section: CoordinatesSection },
  { tab: 'timeframes', Section: TimeframesSection },
  { tab: 'templates', Section: TemplatesSection },
]
