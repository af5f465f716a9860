import Fastify, { type FastifyError, type FastifyInstance } from "fastify";
import { isReadInOneGo } from "../../inOneGo.ts";
import { REQUESTED } from "../../limits.ts";
import { compressReplies } from "../replies/compressReplies.ts";
import { isForeignPage, isSentHere } from "./callers.ts";
import { finishChanges } from "./finishChanges.ts";
import { messageBegins, messageEnds } from "./longMessages.ts";
import { serveOneByOne } from "./oneByOne.ts";
import { answerError, Refusal, TOO_LARGE } from "./refusal.ts";

/**
 * An HTTP server with the rules that hold for every route: who may ask, how bodies come, how errors read. `proxy` is
 * the address under which a proxy serves it.
 */
export function makeHttp(proxy?: URL): FastifyInstance {
  const http = Fastify({
    forceCloseConnections: true,
    serverFactory: serveOneByOne,
    bodyLimit: REQUESTED.most,
    // A project's name may be that long.
    routerOptions: { maxParamLength: 200 },
    // A project called "50%" is asked for as it is written.
    rewriteUrl: (request) => (request.url ?? "/").replace(/%(?![\da-f]{2})/gi, "%25"),
    frameworkErrors: (error, _request, reply) => answerError(error, reply),
  });

  http.addHook("onRequest", async (request) => {
    const { headers, method } = request;
    if (!isSentHere(headers, proxy)) {
      throw new Refusal(
        403,
        `This server does not go by the name "${headers.host}". Open it by its address in numbers, or start it with VELMORA_ADDRESS=http://${headers.host} if the name is yours.`,
      );
    }
    const changes = !["GET", "HEAD", "OPTIONS"].includes(method);
    if (changes && isForeignPage(headers, proxy)) {
      throw new Refusal(403, "Only pages of this server can do this.");
    }
    // Files go to the disk as they come.
    if (changes && !headers["content-type"]?.startsWith("multipart/")) messageBegins(request.raw.socket);
  });
  http.addHook("preHandler", async (request) => messageEnds(request.raw.socket));

  finishChanges(http);
  compressReplies(http);

  // Text in another form than JSON can be posted by any web page without asking first.
  http.removeAllContentTypeParsers();
  http.addContentTypeParser(
    "application/json",
    { parseAs: "buffer" },
    async (_request: unknown, body: Buffer) => {
      if (!isReadInOneGo(body)) throw new Refusal(413, TOO_LARGE);
      try {
        return body.length === 0 ? undefined : JSON.parse(String(body));
      } catch {
        throw new Refusal(400, "The request is not complete JSON.");
      }
    },
  );

  http.setErrorHandler<FastifyError>((error, _request, reply) => answerError(error, reply));
  http.setNotFoundHandler((_request, reply) =>
    answerError(new Refusal(404, "There is nothing at this address."), reply),
  );
  return http;
}
