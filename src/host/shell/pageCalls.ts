/** Carries the page's calls to the host, and the host's answers and events to the page. */
import type { CDPSession } from 'puppeteer-core';
import { unpackBinary } from '../../shared/api/binary.ts';
import {
  HOST_FUNCTION,
  type HostMessage,
  OPEN_LINK,
  PAGE_ADDRESS,
  PAGE_FUNCTION,
  type PageMessage,
} from '../../shared/api/windowCarrier.ts';
import { errorMessage } from '../../shared/errorMessage.ts';
import type { ContentServer } from './contentServer.ts';
import type { PageServices } from './DesktopShell.ts';
import { openLink } from './openWithSystem.ts';

/** Characters; longer answers don't travel through the browser's pipe. */
const SHORT_ANSWER = 100_000;
const DELIVER = `function (text) { globalThis.${PAGE_FUNCTION}?.(text); }`;

/** Returns the function that sends an event to the page. */
export async function carryCalls(
  page: CDPSession,
  own: { frameId: string; origin: string },
  services: PageServices,
  content: ContentServer,
): Promise<(event: string, payload: unknown) => void> {
  /** Where the page's own scripts run. Frames inside it, as slide animations, have the function too, but no say. */
  let ownContext: number | null = null;

  const deliver = (context: number, message: HostMessage) => {
    const text = JSON.stringify(message);
    page
      .send('Runtime.callFunctionOn', {
        functionDeclaration: DELIVER,
        executionContextId: context,
        arguments: [{ value: text }],
        silent: true,
      })
      .catch(() => {
        // The page has been closed or loaded anew, and awaits nothing any more.
      });
  };

  page.on('Runtime.executionContextCreated', ({ context }) => {
    const isOwn = context.auxData?.isDefault && context.auxData.frameId === own.frameId;
    if (isOwn) ownContext = context.origin === own.origin ? context.id : null;
  });
  page.on('Runtime.bindingCalled', async ({ name, payload, executionContextId: context }) => {
    if (name !== HOST_FUNCTION || context !== ownContext) return;
    const { id, channel, args } = JSON.parse(payload) as PageMessage;
    if (id === undefined) {
      if (channel === OPEN_LINK) openLink(String(args[0]));
      else services.receive(channel, args[0]);
      return;
    }
    try {
      const result = await services.call(channel, unpackBinary(args) as unknown[]);
      const text = JSON.stringify(result) ?? '';
      if (text.length <= SHORT_ANSWER) deliver(context, { id, result });
      else deliver(context, { id, resultAt: new URL(content.keep(text), PAGE_ADDRESS).href });
    } catch (error) {
      deliver(context, { id, error: errorMessage(error) });
    }
  });
  await page.send('Runtime.enable');
  await page.send('Runtime.addBinding', { name: HOST_FUNCTION });

  return (event, payload) => {
    if (ownContext !== null) deliver(ownContext, { event, payload });
  };
}
