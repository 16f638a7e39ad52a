/** What people may do with their own things. A hosted page takes what nobody allows for forbidden. */
export const OWN = { canEdit: true, canDelete: true } as const
