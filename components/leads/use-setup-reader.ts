import { useRef } from 'react'
import { crmApi } from '@/client/crm-api'
import type { PipelineSetup } from '@/domain/crm/pipelines/pipeline-setup'

/**
 * Reads how the firm has set its pipelines up, for a screen that reads it again and again. Where it can't be read there is
 * only the built-in one: then the one that was read before stays, as the leads do.
 */
export function useSetupReader(): () => Promise<PipelineSetup> {
  const known = useRef<PipelineSetup | null>(null)
  return async () => {
    const read = await crmApi.pipelineSetup()
    if (!known.current || !read.builtIn) known.current = read
    return known.current
  }
}
