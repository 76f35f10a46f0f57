import type { StreamedAnswer, StreamedRequest } from '@/client/platform/streamed-request'

export type { StreamedAnswer, StreamedRequest }

export const streamedRequest = (address: string, request: StreamedRequest): Promise<StreamedAnswer> =>
  fetch(address, request)
