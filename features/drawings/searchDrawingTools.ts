import type { DrawingToolEntry } from '#chart/drawings/catalogue/drawingToolCatalog.ts'
import englishTexts from '#locales/configUi/drawingTools/en.ts'
import { toSearchText } from '#packages/core/records/toSearchText.ts'

/** Looks in the current language, in English and in the type. Names that begin with the query come first. */
export function searchDrawingTools(tools: readonly DrawingToolEntry[], query: string): DrawingToolEntry[] {
  const wanted = toSearchText(query)
  const placeIn = ({ type, label }: DrawingToolEntry) => {
    const names = [label, englishTexts.tools[type], type].map(toSearchText)
    return names.includes(wanted)
      ? 0
      : names.some((name) => name.startsWith(wanted))
        ? 1
        : names.some((name) => name.includes(wanted))
          ? 2
          : -1
  }
  return tools.filter((tool) => placeIn(tool) >= 0).sort((a, b) => placeIn(a) - placeIn(b))
}
