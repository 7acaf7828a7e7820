// Reads and changes the tree of a filter's conditions. A change returns a new tree and leaves the old one as it was.
import { CONDITION_LIMITS, type ConditionGroup, type ConditionLeaf, type ConditionNode } from './conditions.ts'

export const EMPTY_ROOT: ConditionGroup = { id: 'root', type: 'group', op: 'all', children: [], disabled: false }

export function isGroup(node: ConditionNode): node is ConditionGroup {
  return 'children' in node
}

export function leavesOf(node: ConditionNode | undefined): ConditionLeaf[] {
  if (!node) return []
  return isGroup(node) ? node.children.flatMap(leavesOf) : [node]
}

/** The root counts as 1. */
export function depthOf(group: ConditionGroup): number {
  return 1 + Math.max(0, ...group.children.filter(isGroup).map(depthOf))
}

/** Whether the node can keep a stock out: columns, disabled conditions and groups without any other can't. */
export function isFiltering(node: ConditionNode): boolean {
  if (node.disabled) return false
  return isGroup(node) ? node.children.some(isFiltering) : node.role !== 'column'
}

/** How many children "at least" can count. */
export function countFilteringChildren({ children }: ConditionGroup): number {
  return children.filter(isFiltering).length
}

export function hasEnabledCondition(where: ConditionGroup | undefined, gate: readonly ConditionLeaf[] | null): boolean {
  return (where !== undefined && isFiltering(where)) || (gate?.some(isFiltering) ?? false)
}

export type LimitProblem =
  | { code: 'tooMany' | 'tooDeep' | 'columns' | 'gate'; max: number }
  | { code: 'atLeast'; groupId: string; n: number; enabled: number }

export function checkConditionLimits(
  root: ConditionGroup | undefined,
  gate: readonly ConditionLeaf[] | null,
  limits: Record<keyof typeof CONDITION_LIMITS, number> = CONDITION_LIMITS,
): LimitProblem[] {
  const leaves = leavesOf(root)
  const problems: LimitProblem[] = []
  if (leaves.length > limits.condLeaves) problems.push({ code: 'tooMany', max: limits.condLeaves })
  if (root && depthOf(root) > limits.condDepth) problems.push({ code: 'tooDeep', max: limits.condDepth })
  if (leaves.filter(({ role }) => role === 'column').length > limits.columns) {
    problems.push({ code: 'columns', max: limits.columns })
  }
  if (root) problems.push(...atLeastProblemsOf(root))
  if ((gate?.length ?? 0) > limits.gate) problems.push({ code: 'gate', max: limits.gate })
  return problems
}

function atLeastProblemsOf(group: ConditionGroup): LimitProblem[] {
  const { id: groupId, op, n = 1 } = group
  const enabled = countFilteringChildren(group)
  const own: LimitProblem[] = op === 'atLeast' && n > enabled ? [{ code: 'atLeast', groupId, n, enabled }] : []
  return [...own, ...group.children.filter(isGroup).flatMap(atLeastProblemsOf)]
}

/** An id that is in neither the tree nor the gate. Those of groups begin with "g". */
export function newConditionId(
  where: ConditionGroup | undefined,
  gate: readonly ConditionLeaf[] | null,
  prefix: 'c' | 'g' = 'c',
): string {
  return unusedId(idsOf(where, gate), prefix)
}

export function newGroup(where: ConditionGroup | undefined, gate: readonly ConditionLeaf[] | null): ConditionGroup {
  return { id: newConditionId(where, gate, 'g'), type: 'group', op: 'any', children: [], disabled: false }
}

/** The root can't be replaced by a condition. */
export function replaceNode(root: ConditionGroup, id: string, change: (node: ConditionNode) => ConditionNode) {
  const visit = (node: ConditionNode): ConditionNode => {
    if (node.id === id) return change(node)
    return isGroup(node) ? withChildren(node, node.children.map(visit)) : node
  }
  const changed = visit(root)
  return isGroup(changed) ? changed : root
}

/** The root itself stays. */
export function removeNode(root: ConditionGroup, id: string): ConditionGroup {
  const left = root.children.filter((child) => child.id !== id)
  return withChildren(
    root,
    left.map((child) => (isGroup(child) ? removeNode(child, id) : child)),
  )
}

export function insertNode(root: ConditionGroup, groupId: string, node: ConditionNode): ConditionGroup {
  return replaceNode(root, groupId, (group) =>
    isGroup(group) ? { ...group, children: [...group.children, node] } : group,
  )
}

/** Positions are those among the group's children. */
export function moveNode(root: ConditionGroup, groupId: string, from: number, to: number): ConditionGroup {
  return replaceNode(root, groupId, (group) => {
    if (!isGroup(group) || from === to) return group
    const moved = group.children[from]
    if (!moved || to < 0 || to >= group.children.length) return group
    return { ...group, children: group.children.toSpliced(from, 1).toSpliced(to, 0, moved) }
  })
}

/** Adds a tree that was made elsewhere, or puts it in the place of the present one. Its ids are made new. */
export function combineConditions(
  where: ConditionGroup | undefined,
  gate: readonly ConditionLeaf[] | null,
  added: ConditionGroup,
  mode: 'replace' | 'merge',
): ConditionGroup {
  const used = idsOf(mode === 'merge' ? where : undefined, gate)
  const withNewIds = (node: ConditionNode): ConditionNode => {
    const id = unusedId(used, isGroup(node) ? 'g' : 'c')
    used.add(id)
    return isGroup(node) ? { ...node, id, children: node.children.map(withNewIds) } : { ...node, id }
  }
  const fresh = withNewIds(added) as ConditionGroup
  if (mode === 'replace' || !where || where.children.length === 0) return fresh
  const isPlain = (group: ConditionGroup) => group.op === 'all' && !group.disabled
  const members = isPlain(fresh) ? fresh.children : [fresh]
  if (isPlain(where)) return { ...where, children: [...where.children, ...members] }
  return { ...EMPTY_ROOT, id: unusedId(used, 'g'), children: [where, ...members] }
}

function idsOf(where: ConditionGroup | undefined, gate: readonly ConditionLeaf[] | null): Set<string> {
  const ids = new Set(gate?.map(({ id }) => id))
  const visit = (node: ConditionNode) => {
    ids.add(node.id)
    if (isGroup(node)) node.children.forEach(visit)
  }
  if (where) visit(where)
  return ids
}

function unusedId(used: ReadonlySet<string>, prefix: string): string {
  let number = 1
  while (used.has(`${prefix}${number}`)) number++
  return `${prefix}${number}`
}

/** Returns the same group when none of its children has changed. */
function withChildren(group: ConditionGroup, children: ConditionNode[]): ConditionGroup {
  const isSame =
    children.length === group.children.length && children.every((child, index) => child === group.children[index])
  return isSame ? group : { ...group, children }
}
