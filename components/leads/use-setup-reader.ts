import { useRef } from 'react'
import { crmApi } from '@/client/crm-api'
import type { PipelineSetup } from '@/domain/crm/pipelines/pipeline-setup'

export interface ShownSetup extends PipelineSetup {
  /** All of it could be read: what it lacks, the firm doesn't have. */
  isWhole: boolean
}

/**
 * Reads how the firm has set its pipelines up, for a screen that reads it again and again. Where not all of it can be
 * read, the one that was read before stays, as the leads do.
 */
export function useSetupReader(): () => Promise<ShownSetup> {
  const known = useRef<ShownSetup | null>(null)
  return async () => {
    const { setup, isWhole } = await crmApi.setupAsRead()
    if (!known.current || isWhole) known.current = { ...setup, isWhole }
    return known.current
  }
}
