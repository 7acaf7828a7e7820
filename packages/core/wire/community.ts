// The community of the operations service: scripts that its accounts publish for each other. Times are ISO 8601.
import type { ScriptKind } from './scriptSync.ts'

export const COMMUNITY_ROOT = '/api/v1/community'

export const COMMUNITY_LIMITS = {
  titleLength: 50,
  descriptionLength: 2000,
  contactLength: 200,
  changelogLength: 500,
  commentLength: 1000,
  reportLength: 1000,
  tags: 5,
  tagLength: 20,
  scriptsOfAccount: 200,
  /** Of one account, on one script. */
  commentsOfAccount: 100,
  viewers: 50,
  pageSize: 50,
} as const

export const COMMUNITY_SORTS = ['trending', 'newest', 'installs'] as const
export const VISIBILITIES = ['public', 'private'] as const
export const LICENSES = ['study-only', 'attribution', 'free-use'] as const
export const PUBLISHED_STATUSES = ['active', 'review', 'removed'] as const
export const REPORT_REASONS = ['spam', 'misleading', 'copied', 'harmful', 'other'] as const

export type CommunitySort = (typeof COMMUNITY_SORTS)[number]
export type PublishedStatus = (typeof PUBLISHED_STATUSES)[number]
export type ReportReason = (typeof REPORT_REASONS)[number]

/** Ids become parts of paths, and one comes from a link. Anything else in them could name another route. */
export function isCommunityId(id: string): boolean {
  return /^[\w-]{1,128}$/.test(id)
}

export interface CommunityPerson {
  id: string
  username: string
  name?: string
  avatar?: string
}

/** What an author chooses in the form. */
export interface PublishedFields {
  title: string
  description: string
  authorContact: string
  tags: string[]
  /** A private script is for its author and its viewers. */
  visibility: (typeof VISIBILITIES)[number]
  /** When false, only the author gets the code. */
  sourceVisible: boolean
  license: (typeof LICENSES)[number]
}

/** An item of any list. It never carries code. */
export interface CommunityScript extends PublishedFields {
  id: string
  kind: ScriptKind
  language: 'pine'
  author: CommunityPerson
  status: PublishedStatus
  /** The version is a whole number, written as text. */
  version: string
  installs: number
  favoriteCount: number
  forkCount: number
  avgRating: number
  ratingCount: number
  isFavorited: boolean
  updatedAt: string
}

export interface CommunityScriptDetail extends CommunityScript {
  /** Absent when the code is closed to the caller. */
  script?: { code: string }
  comments: CommunityComment[]
}

export interface CommunityComment {
  id: string
  userId: string
  user: CommunityPerson
  /** Empty once the comment is deleted. */
  content: string
  parentId?: string
  createdAt: string
  deletedAt?: string
  likes: number
  replies: CommunityComment[]
}

export interface CommunityUserStatus {
  isFavorited: boolean
  hasReported: boolean
}

export interface CommunityScriptVersion {
  id: string
  version: number
  createdAt: string
  changelog: string
}

export interface CommunityVersions {
  /** The versions, newest first. */
  versions: CommunityScriptVersion[]
  currentVersion: number
}

export interface CommunityFork {
  code: string
  title: string
  language: 'pine'
  kind: ScriptKind
  forkCount: number
}

export interface AuthorProfile extends CommunityPerson {
  isFollowing: boolean
  followers: number
}

export interface AuthorPage {
  author: AuthorProfile
  scripts: CommunityScript[]
}

export interface PublishingStats {
  scripts: number
  installs: number
  favorites: number
  followers: number
}

export interface ScriptViewer {
  userId: string
  displayName: string
  avatar?: string
  addedAt: string
}

export interface Pagination {
  page: number
  pageSize: number
  total: number
  totalPages: number
}

/** The whole envelope of a list. */
export interface ScriptPage {
  data: CommunityScript[]
  pagination: Pagination
}
