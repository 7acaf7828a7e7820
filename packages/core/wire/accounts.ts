// The records of the account routes in `operationsRoutes.ts`. An absent field is left out, never null.

export const LEGAL_CONSENT_VERSIONS = {
  TERMS_OF_SERVICE: '2026-12-01',
  PRIVACY_POLICY: '2026-12-01',
  LEGAL_DISCLAIMER: '2026-12-01',
} as const

export type LegalConsents = Record<keyof typeof LEGAL_CONSENT_VERSIONS, string>

export interface ServiceUser {
  id: string
  username?: string
  /** The user's nickname. */
  name?: string
  email?: string
  phone?: string
  /** Relative to the service's origin. */
  avatar?: string
  /** The time is in ISO 8601 format. */
  createdAt: string
  role?: string
  isDistributor?: boolean
  distributorStatus?: string
  withdrawEnabled?: boolean
  inviteCode?: string
  wechatBound?: boolean
}

export interface SignedInUser extends ServiceUser {
  /** Names the session, and stays the same through its refreshes. */
  sessionIdentity: string
}

export type SessionMode = 'cookie' | 'bearer'

export type SessionTokens =
  | { sessionMode: 'cookie'; token: string; refreshToken: null }
  | { sessionMode: 'bearer'; token: string; refreshToken: string }

export type SessionReply = SessionTokens & {
  user: ServiceUser
  /**
   * Tells this device from a stranger's, also after a sign-out. A client in a bearer session keeps it and sends it as a
   * header below `SIGN_IN_PATH`. Absent while the marks that it has sent still hold.
   */
  browserMarks?: string
}

export interface SliderChallenge {
  captchaId: string
  /** A prompt to show in place of the usual one. */
  challenge?: string
}

interface CaptchaAnswer {
  captchaId?: string
  captchaX?: number
}

export interface LoginRequest extends CaptchaAnswer {
  /** A user name, a phone number or an e-mail address. */
  account: string
  password: string
  clientType?: string
  captchaY?: number
}

export interface CodeLoginRequest extends CaptchaAnswer {
  account: string
  code: string
  clientType?: string
  /** When consents are given, an account that does not exist yet is created. */
  legalConsents?: LegalConsents
  invitationCode?: string
}

export type RegistrationRequest = ({ phone: string } | { email: string }) &
  CaptchaAnswer & {
    username: string
    code: string
    password: string
    confirmPassword: string
    invitationCode?: string
    legalConsents: LegalConsents
    trackingContext?: unknown
  }

/** "verify_contact" proves that an address is the user's own, and opens nothing. */
export const CODE_PURPOSES = ['login', 'register', 'reset_password', 'verify_contact'] as const
export type CodePurpose = (typeof CODE_PURPOSES)[number]

interface SendCodeRequest {
  /** A phone number or an e-mail address. */
  target: string
  purpose: CodePurpose
}

export interface VerifyCodeRequest extends SendCodeRequest {
  code: string
}

export interface ResetPasswordRequest {
  account: string
  code: string
  newPassword: string
}

export interface ChangePasswordRequest {
  currentPassword: string
  newPassword: string
}

export interface NotificationPreference {
  /** While it is off, only alerts are sent to open pages. Other notices are stored all the same. */
  pushEnabled: boolean
}

/** What the page reads of an export. The rest is the user's data, which it only saves. */
export interface DataExport {
  partial: boolean
  failures: { section: string; reason: string }[]
}

export const HANDOFF_TOKEN_PATTERN = /^[\w.-]{8,1024}$/

/** A link that signs in carries its token in the fragment, as `#handoff=<token>`, which no server gets to see. */
export const HANDOFF_FRAGMENT_KEY = 'handoff'

export interface HandoffReply {
  token: string
  /** The lifetime in seconds. */
  expiresIn: number
}

export interface DataTicket {
  ticket: string
  /** The lifetime in seconds. */
  expiresIn?: number
}
