/** Whom a job is for: the company it is linked to, else the name that was written down. */
export const clientName = (project: {
  company?: { name?: string | null } | null
  client_name?: string | null
}): string | null => project.company?.name ?? project.client_name ?? null
