import type { CDPSession } from 'puppeteer-core';

/** The browser's own file dialog; a page never learns the paths, but the browser tells them to the host. */
export async function chooseFiles(page: CDPSession, extensions: string[]): Promise<string[] | null> {
  const accept = extensions.map((extension) => `.${extension}`).join(',');
  const { result } = await page.send('Runtime.evaluate', {
    expression: `new Promise((resolve) => {
      const input = Object.assign(document.createElement('input'), {
        type: 'file', multiple: true, accept: ${JSON.stringify(accept)},
        onchange: () => resolve([...input.files]), oncancel: () => resolve([]),
      });
      input.click();
    })`,
    userGesture: true,
    awaitPromise: true,
  });
  const { result: properties } = await page.send('Runtime.getProperties', {
    objectId: result.objectId!,
    ownProperties: true,
  });
  const paths: string[] = [];
  for (const { name, value } of properties) {
    if (!/^\d+$/.test(name)) continue;
    paths.push((await page.send('DOM.getFileInfo', { objectId: value!.objectId! })).path);
  }
  return paths.length > 0 ? paths : null;
}
