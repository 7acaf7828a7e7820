/*
 * Narrows an unknown value to the login record by testing it from the outside in, and one unfit
 * member rejects the whole record.
 */
import { isRecord } from '#packages/core/records/isRecord.ts'

/** What the check below proves of a stored user. Other members are passed on unexamined. */
interface StoredAuthUser {
  id: string
  username: string
  nickname?: string
  email?: string
  phone?: string
  avatar?: string
  createdAt?: number
}

/** The "auth-storage" record, which all tabs of a browser share. */
export interface AuthStorageRecord {
  state: { token?: string | null; isLoggedIn?: boolean; user?: StoredAuthUser | null }
}

/**
 * Keep this in step with the optional texts of StoredAuthUser: the compiler doesn't compare them,
 * so a text missing here would go unchecked.
 */
const OPTIONAL_USER_TEXTS = ['nickname', 'email', 'phone', 'avatar']

export function isValidAuthStorageRecord(value: unknown): value is AuthStorageRecord {
  if (!isRecord(value) || !isRecord(value['state'])) return false
  const { token, isLoggedIn, user } = value['state']
  // Null passes for the token and the user, but `isLoggedIn: null` fails.
  return (
    (token === null || isAbsentOr('string', token)) &&
    isAbsentOr('boolean', isLoggedIn) &&
    (user === undefined || user === null || isStoredUser(user))
  )
}

function isStoredUser(user: unknown): boolean {
  return (
    isRecord(user) &&
    typeof user['id'] === 'string' &&
    typeof user['username'] === 'string' &&
    OPTIONAL_USER_TEXTS.every((member) => isAbsentOr('string', user[member])) &&
    isAbsentOr('number', user['createdAt'])
  )
}

/**
 * Null doesn't count as absent, so `nickname: null` fails; as a number, NaN passes.
 */
function isAbsentOr(type: 'string' | 'number' | 'boolean', value: unknown): boolean {
  return value === undefined || typeof value === type
}
