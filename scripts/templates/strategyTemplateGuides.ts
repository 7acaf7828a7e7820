/*
 * Sorts templates by a score, highest first, and settles equal scores by title in Chinese
 * collation. The score is a sum of a featured flag, a guided tag and a boost for a few ids.
 */
import type { BuiltinScriptTemplate } from './builtinTemplates.ts'
import { translateTemplateTag } from './localizeScriptTemplate.ts'

const FEATURED_SCORE = 100
const GUIDED_SCORE = 20
const GUIDED_TAGS = ['入门', '精选']
/**
 * Flag and tag together reach 120 at most, so a template with a boost leads any without one.
 */
const TEMPLATE_ORDER_BOOSTS: Record<string, number> = { 'pine-click-anchored-vwap': 950, 'pine-chandelier-exit': 860 }

type Ordered = Pick<BuiltinScriptTemplate, 'id' | 'title' | 'tags'> & { featured?: boolean }

/** The order of every list of templates. */
export function compareStrategyTemplates(first: Ordered, second: Ordered): number {
  return scoreOf(second) - scoreOf(first) || first.title.localeCompare(second.title, 'zh-CN')
}

/** The tags may be in Chinese or in the interface language. */
export function hasGuidedTag(tags: readonly string[]): boolean {
  return GUIDED_TAGS.some((tag) => tags.includes(tag) || tags.includes(translateTemplateTag(tag)))
}

function scoreOf({ id, featured, tags }: Ordered): number {
  return (featured ? FEATURED_SCORE : 0) + (hasGuidedTag(tags) ? GUIDED_SCORE : 0) + (TEMPLATE_ORDER_BOOSTS[id] ?? 0)
}
