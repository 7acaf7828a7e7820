/** The payout programme of a hosted service. Amounts are in yuan unless their name or comment says cents or fen. */

/** The amounts are in cents. */
export interface CommissionAmounts {
  monthly?: number
  yearly?: number
}

export interface DistributorCentreInfo {
  status: string
  inviteCode?: string
  plan?: string
  /** 0 or less means no time limit. */
  commissionMonths?: number
  packageRules?: { commissionCents?: Record<string, CommissionAmounts> }
  effectiveCommission?: { type: 'percent'; rate?: number } | ({ type: 'fixed' } & CommissionAmounts)
  /** The rate in percent. */
  commissionRate?: number
  /** The amount in cents. */
  commissionPerOrder?: number
}

/** The dates are written year-month-day. */
export interface PayoutInfo {
  nextWithdrawDate?: string
  withdrawWindowEnd?: string
  remainingQuota?: number
}

export interface PayoutAccount {
  id: string
  /** Anything but "alipay" is a bank account. */
  accountType: string
  accountName: string
  bankName?: string
  accountNo: string
  isDefault?: boolean
}

export interface PayeeContract {
  status: 'pending' | 'signing' | 'signed' | 'failed' | 'terminated'
  name?: string
  bankAccountId?: string
  idCardMasked?: string
  phoneMasked?: string
  signUrl?: string
  errorMsg?: string
}

export interface PayeeContractRequest {
  name: string
  idCard: string
  phone: string
  bankAccountId: string
}

export interface PayoutEstimateResult {
  realAmount: number
  personTax?: number
  vaTax?: number
  surtax?: number
  /** Absent when the fee is charged separately. */
  serviceFee?: number
}

export interface Withdrawal extends Partial<PayoutEstimateResult> {
  id: string
  amount: number
  createdAt: string
  /** Only the channel "flex" has a tax breakdown. */
  channel: string
}

export interface Payouts {
  info: PayoutInfo
  accounts: PayoutAccount[]
  contract: PayeeContract | null
  withdrawals: Withdrawal[]
}
