import type { ComponentType } from 'react'
import type { SectionProps } from '#showcase/chart/controls/controls.tsx'
import { LanguageSection, ThemeSection } from './appearanceSections.tsx'
import { AnalysesSection } from './AnalysesSection.tsx'
import { AxesSection } from './AxesSection.tsx'
import { BarsSection } from './bars/BarsSection.tsx'
import { HighlightsSection } from './HighlightsSection.tsx'
import { IndicatorsSection } from './indicators/IndicatorsSection.tsx'
import { MarksSection } from './MarksSection.tsx'
import { NavigationSection } from './NavigationSection.tsx'
import { PanelsSection } from './PanelsSection.tsx'
import { ReportsSection } from './ReportsSection.tsx'
import { TypeSection } from './TypeSection.tsx'
import { ViewSection } from './ViewSection.tsx'

/** From top to bottom, which is also the order in which they apply the query's settings. */
export const SECTIONS: readonly ComponentType<SectionProps>[] = [
  BarsSection,
  TypeSection,
  ViewSection,
  ReportsSection,
  NavigationSection,
  ThemeSection,
  LanguageSection,
  AxesSection,
  PanelsSection,
  HighlightsSection,
  IndicatorsSection,
  MarksSection,
  AnalysesSection,
]
