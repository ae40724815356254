/** Carries the page's calls to the host, and the host's answers and events to the page. */
import type { CDPSession } from 'puppeteer-core';
import { answerCall } from '../../base/calls.ts';
import type { PageMessage } from '../../shared/api/messages.ts';
import { HOST_FUNCTION, OPEN_LINK, PAGE_FUNCTION } from '../../shared/api/windowCarrier.ts';
import type { PageServices } from './DesktopShell.ts';
import { openLink } from './openWithSystem.ts';

const DELIVER = `function (text) { globalThis.${PAGE_FUNCTION}?.(text); }`;

/** Returns the function that sends an event to the page. */
export async function carryCalls(
  page: CDPSession,
  own: { frameId: string; origin: string },
  services: PageServices,
): Promise<(channel: string, payload: unknown) => void> {
  /** Where the page's own scripts run. Frames inside it, as slide animations, have the function too, but no say. */
  let ownContext: number | null = null;

  const deliver = (context: number, text: string) => {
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
    if (id !== undefined) deliver(context, await answerCall(services.handlers, { id, channel, args }));
    else if (channel === OPEN_LINK) openLink(String(args[0]));
    else services.receive(channel, args[0]);
  });
  await page.send('Runtime.enable');
  await page.send('Runtime.addBinding', { name: HOST_FUNCTION });

  return (channel, payload) => {
    if (ownContext !== null) deliver(ownContext, JSON.stringify({ channel, payload }));
  };
}
