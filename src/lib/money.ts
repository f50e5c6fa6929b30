/** Whole naira as members read them: "₦1,500". */
export const naira = (amount: number | null) => `₦${(amount ?? 0).toLocaleString('en-NG')}`
