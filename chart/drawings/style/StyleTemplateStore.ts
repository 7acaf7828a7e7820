import { t } from '#app/i18n/i18n.ts'
import { sanitizeDrawingStyle, type DrawingStyle } from '#chart/drawings/model/DrawingStyle.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { fieldsOf, listOf } from '#packages/core/records/readFields.ts'
import { trimmedText } from '#packages/core/records/trimmedText.ts'
import { SavedByType, type DrawingSettings } from './SavedByType.ts'

/** For each tool. A list that two devices have made together may be longer, and stays whole. */
export const MAX_STYLE_TEMPLATES = 8

export interface StyleTemplate {
  id: string
  name: string
  style: Partial<DrawingStyle>
  text?: string
  createdAt: number
}

/** The looks that the user has saved under a name, for each tool, the newest first. */
export class StyleTemplateStore extends SavedByType<StyleTemplate[]> {
  constructor(settings: DrawingSettings) {
    super(settings, 'drawing-style-named-templates')
  }

  list(type: string): StyleTemplate[] {
    return [...(this.get(type) ?? [])]
  }

  /** A template of the same name is replaced in its place. "invalid" means without a name or a usable style. */
  save(type: string, name: string, style: unknown, text?: string): 'saved' | 'full' | 'invalid' {
    const templates = this.list(type)
    const old = templates.find((other) => other.name === name.trim())
    const id = old?.id ?? `dst_${Date.now()}_${Math.random().toString(36).slice(2, 6)}`
    const template = name.trim() ? readTemplate({ id, name, style, text }) : null
    if (!template) return 'invalid'
    if (!old && templates.length >= MAX_STYLE_TEMPLATES) return 'full'
    this.set(type, old ? templates.map((other) => (other === old ? template : other)) : [template, ...templates])
    return 'saved'
  }

  delete(type: string, id: string): boolean {
    const templates = this.list(type)
    const kept = templates.filter((template) => template.id !== id)
    if (kept.length === templates.length) return false
    if (kept.length > 0) this.set(type, kept)
    else this.clear(type)
    return true
  }

  protected readValue(stored: unknown): StyleTemplate[] | null {
    const templates = listOf(stored).flatMap((entry) => readTemplate(entry) ?? [])
    return templates.length > 0 ? templates : null
  }
}

function readTemplate(stored: unknown): StyleTemplate | null {
  const { id, name, text, createdAt, ...fields } = fieldsOf(stored)
  const style = sanitizeDrawingStyle(fields['style'])
  if (!style || typeof id !== 'string' || typeof name !== 'string') return null
  return {
    id,
    name: name.trim() || t('renderUi.drawing.untitled'),
    style,
    ...(trimmedText(text) && { text: text as string }),
    createdAt: isFiniteNumber(createdAt) ? createdAt : Date.now(),
  }
}
