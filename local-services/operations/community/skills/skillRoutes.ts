/*
 * Adds the HTTP routes through which signed-in users list, read, share, edit, delete, save, use,
 * vote on and report community skills. Handlers find the skill in the shared `skills` store, check
 * the input, and write through `put`, `mark` or `remove`. Most answer with `describe`, which joins
 * the stored skill with its state, its author's name and the caller's own marks. Votes carry the
 * round in which they were cast, so a relisting, which raises the round, leaves older votes
 * behind.
 */
import { randomUUID } from 'node:crypto'
import { readChoice, readText, type Body } from '#local-services/http/readRequest.ts'
import { InvalidField } from '#local-services/http/Refusal.ts'
import type { Api, SignedInCall } from '#local-services/operations/api/Api.ts'
import { answerOnce } from '#local-services/operations/api/answerOnce.ts'
import { Failure } from '#local-services/operations/api/failures.ts'
import { envelope, pageOf, recordReport } from '#local-services/operations/community/communityReplies.ts'
import type { Operations } from '#local-services/operations/Operations.ts'
import { holdsSearchText, toSearchText } from '#packages/core/records/toSearchText.ts'
import { COMMUNITY_LIMITS, REPORT_REASONS } from '#packages/core/wire/community.ts'
import {
  DISLIKE_REASONS,
  SKILL_LIMITS,
  SKILL_TABS,
  SKILLS_ROOT,
  type CommunitySkill,
  type SkillPage,
  type SkillVoteReply,
} from '#packages/core/wire/communitySkills.ts'
import type { StoredSkill } from './CommunitySkills.ts'

const VOTES = ['up', 'down', 'none'] as const

export function addSkillRoutes(api: Api, operations: Operations): void {
  const { skills, users } = operations

  // An unknown id ends the request here, so callers need no check of their own.
  const find = (id: string): StoredSkill => {
    const skill = skills.get(id)
    if (!skill) throw new Failure('COMMUNITY_SKILL_NOT_FOUND')
    return skill
  }
  // Another author's skill is refused with the same code as one that does not exist.
  const findOwn = (id: string, userId: string): StoredSkill => {
    const skill = find(id)
    if (skill.authorId !== userId) throw new Failure('COMMUNITY_SKILL_NOT_FOUND')
    return skill
  }
  const describe = (skill: StoredSkill, userId: string): CommunitySkill => {
    const { id, name, summary, text, authorId, round } = skill
    // Marks that were never set read as false, and `vote` stays undefined.
    const { isUsed = false, isSaved = false, isReported = false, vote } = skills.markOf(id, userId)
    const author = users.get(authorId)
    const isAuthor = authorId === userId
    // A vote shows only in the round it was cast in: after a relisting from round 1 to 2, a stored
    // vote of round 1 reads as `none`.
    return {
      id,
      name,
      summary,
      text,
      official: false,
      ...skills.stateOf(skill),
      author: { name: author.name || author.username },
      viewer: {
        vote: vote?.round === round ? vote.value : 'none',
        isAuthor,
        reported: isReported,
        saved: isSaved,
        canVote: isUsed && !isAuthor,
      },
    }
  }

  api.signedIn('GET', SKILLS_ROOT, ({ query, session }) => {
    const tab = readChoice('tab', query['tab'] ?? SKILL_TABS[0], SKILL_TABS)
    const text = toSearchText(readText('search', query['search'] ?? ''))
    // The three fields are tested one by one and never joined, so a match has to lie within one of
    // them.
    const matches = ({ name, summary, text: body }: StoredSkill) =>
      [name, summary, body].some((field) => holdsSearchText(field, text))
    // Filtering comes before paging, so pages are cut from the matches and not from the whole tab.
    const { items, pagination } = pageOf(skills.list(tab).filter(matches), query)
    return envelope({
      data: items.map((skill) => describe(skill, session.userId)),
      pagination,
    } satisfies SkillPage)
  })

  // Stands before `/:id`, which would otherwise take `mine` for an id.
  api.signedIn('GET', `${SKILLS_ROOT}/mine`, ({ session: { userId } }) =>
    skills.ofAuthor(userId).map((skill) => describe(skill, userId)),
  )

  api.signedIn('GET', `${SKILLS_ROOT}/:id`, ({ params, session }) => describe(find(params['id']!), session.userId))

  const share = ({ body, session: { userId } }: SignedInCall): CommunitySkill => {
    const limit = SKILL_LIMITS.skills
    // Checked before the fields are read, so an author at the limit learns of it even if the body
    // is invalid.
    if (skills.ofAuthor(userId).length >= limit) throw new Failure('COMMUNITY_LIMIT_REACHED', { details: { limit } })
    // A body without a summary gets an empty one, while its own summary would replace the default.
    const fields = readFields({ summary: '', ...body })
    // `readFields` hands on three fields only, so a body cannot choose the id, the author or the
    // round.
    const skill = { ...fields, id: randomUUID(), authorId: userId, round: 1, createdAt: operations.now() }
    skills.put(skill)
    return describe(skill, userId)
  }
  api.signedIn('POST', SKILLS_ROOT, (call) => {
    // Describes the skill as it is now, and does not throw as `find` would if it has been deleted
    // meanwhile.
    const readAgain = (id: string) => {
      const skill = skills.get(id)
      return skill && describe(skill, call.session.userId)
    }
    return answerOnce(call, () => share(call), readAgain)
  })

  api.signedIn('PATCH', `${SKILLS_ROOT}/:id`, ({ params, body, session: { userId } }) => {
    const before = findOwn(params['id']!, userId)
    const isDelisted = skills.stateOf(before).status === 'downvoted'
    // The body is laid over the stored skill, so absent fields keep their values, and the result
    // is checked as a whole.
    const fields = readFields({ ...before, ...body })
    // `relist` has no effect on a skill that is not downvoted.
    const isListedAgain = isDelisted && body['relist'] === true
    // Both texts are trimmed, so added blanks at the ends are no change, and neither is a new name
    // alone.
    if (isListedAgain && fields.text === before.text) throw new InvalidField('text', 'must be another than before')
    // A relisting takes round 1 to 2; any other edit keeps the round and thereby the votes.
    const skill = { ...before, ...fields, round: before.round + Number(isListedAgain) }
    skills.put(skill)
    return describe(skill, userId)
  })

  api.signedIn('DELETE', `${SKILLS_ROOT}/:id`, ({ params, session }) =>
    skills.remove(findOwn(params['id']!, session.userId).id),
  )

  api.signedIn('POST', `${SKILLS_ROOT}/:id/save`, ({ params, session }) => {
    const { saves } = skills.mark(find(params['id']!), session.userId, { isSaved: true })
    return { saves }
  })

  // This mark is what later lets a reader vote.
  api.signedIn('POST', `${SKILLS_ROOT}/:id/use`, ({ params, session }) => {
    skills.mark(find(params['id']!), session.userId, { isUsed: true })
  })

  api.signedIn('POST', `${SKILLS_ROOT}/:id/vote`, ({ params, body, session: { userId } }): SkillVoteReply => {
    const skill = find(params['id']!)
    // Taken from `describe`, so that this check and the `canVote` shown to the page cannot differ.
    if (!describe(skill, userId).viewer.canVote) throw new Failure('COMMUNITY_SKILL_VOTE_REFUSED')
    const value = readChoice('vote', body['vote'], VOTES)
    // Only a dislike needs a reason; with other votes it is not even read.
    const reason = value === 'down' ? { reason: readChoice('reason', body['reason'], DISLIKE_REASONS) } : undefined
    const vote = value === 'none' ? undefined : { value, round: skill.round, ...reason }
    const { status, likes, dislikes } = skills.mark(skill, userId, { vote })
    return { status, likes, dislikes, vote: value }
  })

  api.signedIn('POST', `${SKILLS_ROOT}/:id/report`, ({ params, body, session: { userId } }) => {
    const skill = find(params['id']!)
    const { id: skillId, name } = skill
    const reason = readChoice('reason', body['reason'], REPORT_REASONS)
    const description = readText('description', body['description'] ?? '', COMMUNITY_LIMITS.reportLength)
    // A repeated report ends here without an error, so each user leaves one record per skill.
    if (skills.markOf(skillId, userId).isReported) return
    skills.mark(skill, userId, { isReported: true })
    recordReport(operations, `${skillId}/${userId}`, { skillId, name, userId, reason, description })
  })
}

function readFields(body: Body): Pick<StoredSkill, 'name' | 'summary' | 'text'> {
  const fields = {
    name: readPoints('name', body['name'], SKILL_LIMITS.name),
    summary: readPoints('summary', body['summary'], SKILL_LIMITS.summary),
    text: readPoints('text', body['text'], SKILL_LIMITS.text),
  }
  // The texts are trimmed by now, so blanks alone count as empty. A summary may be empty.
  if (!fields.name) throw new InvalidField('name', 'must not be empty')
  if (!fields.text) throw new InvalidField('text', 'must not be empty')
  return fields
}

/** The limits of these texts count emoji as one character each, as the page does. */
function readPoints(name: string, value: unknown, limit: number): string {
  // An emoji such as the rocket has a length of 2 in JavaScript, hence the doubled limit here.
  // `Array.from` then counts code points for the exact check.
  const text = readText(name, value, 2 * limit).trim()
  if (Array.from(text).length > limit) throw new InvalidField(name, `may have ${limit} characters at most`)
  return text
}
