import { askChatCompletions } from './chat-completions-api'
import { askMessages } from './messages-api'
import type { ModelPart, ModelRequest } from './model'
import { heeding } from './objections'
import { askResponses } from './responses-api'

/** Asks a model in the way that its server takes. */
export const askModel = (request: ModelRequest): AsyncGenerator<ModelPart> =>
  heeding(request, (met) => {
    if (request.connection.protocol === 'messages') return askMessages(request, met)
    return met.has('completions') ? askResponses(request, met) : askChatCompletions(request, met)
  })
