/** How much one list brings at most. One that is as long as this may go on. */

export const PROPOSALS_LISTED = 100
export const NOTICES_LISTED = 60
export const COMPANIES_LISTED = 300
export const DOCUMENTS_LISTED = 500
export const DIARY_DAYS_LISTED = 30
