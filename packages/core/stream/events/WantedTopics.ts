import { asStringList } from '#packages/core/records/readFields.ts'

/** The topics that a business-events client asks for: fixed ones, a declared set, and counted references. */
export class WantedTopics {
  declaredTopics: readonly string[] = []
  private readonly topicRefs = new Map<string, number>()

  constructor(private readonly fixed: readonly string[] = []) {}

  /** Returns the topics sorted and without duplicates. */
  get all(): string[] {
    return [...new Set([...asStringList(this.fixed), ...this.declaredTopics, ...this.topicRefs.keys()])].sort()
  }

  /** Each counted topic, once for every reference to it. */
  get references(): string[] {
    return [...this.topicRefs].flatMap(([topic, count]) => Array<string>(count).fill(topic))
  }

  declare(topics: readonly string[]): void {
    this.declaredTopics = [...new Set(asStringList(topics))]
  }

  /** Returns the topics that gained a reference. */
  add(topics: readonly string[]): string[] {
    const added = asStringList(topics)
    for (const topic of added) this.topicRefs.set(topic, (this.topicRefs.get(topic) ?? 0) + 1)
    return added
  }

  /** Returns the topics that lost their last reference. */
  remove(topics: readonly string[]): string[] {
    return asStringList(topics).filter((topic) => {
      const count = this.topicRefs.get(topic) ?? 0
      if (count > 1) this.topicRefs.set(topic, count - 1)
      return count === 1 && this.topicRefs.delete(topic)
    })
  }
}
