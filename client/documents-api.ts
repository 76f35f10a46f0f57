import type { SaveOptions } from '@/client/requests/save-id'
import { supabase } from '@/client/requests/supabase'
import { notEmpty } from '@/client/requests/timed-fetch'
import { type FilePart, web, webUpload } from '@/client/requests/web'
import type { Row } from '@/domain/shared/tables'

export type JobDocument = Row<'documents'>

/** The newest are shown. */
const MOST = 500

const upload = (
  projectId: string,
  files: readonly FilePart[],
  type: string,
  folder?: string,
  options?: SaveOptions,
): Promise<unknown> =>
  webUpload(
    `/api/projects/${encodeURIComponent(projectId)}/documents`,
    { doc_type: type, ...(folder && { folder }) },
    files,
    'file',
    {},
    options,
  )

export const documentsApi = {
  async list(projectId: string): Promise<JobDocument[]> {
    const { data, error } = await supabase
      .from('documents')
      .select('*')
      .eq('project_id', projectId)
      .is('deleted_at', null)
      .order('created_at', { ascending: false })
      .limit(MOST)
    if (error) throw new Error(error.message)
    return data ?? []
  },

  /** A link that opens the file, for a while. */
  signedUrl: async (path: string | null): Promise<string> =>
    (await notEmpty(web<{ url: string }>('/api/documents/signed-url', { method: 'POST', body: { path } }))).url,

  upload,

  async uploadOne(projectId: string, file: FilePart, type: string, folder?: string): Promise<{ id: string }> {
    const answer = (await upload(projectId, [file], type, folder)) as { id?: unknown } | null
    if (typeof answer?.id !== 'string') throw new Error('The file did not upload.')
    return { id: answer.id }
  },
}
