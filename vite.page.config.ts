import { defineConfig, type HtmlTagDescriptor, type Plugin } from 'vite';
import solid from 'vite-plugin-solid';
import { SCREENS } from './src/page/ui/screens.ts';

/** What the entry asks for at once comes beside it, and its styles behind those of the entry. */
const fetchStartAtOnce: Plugin = {
  name: 'fetch-start-at-once',
  transformIndexHtml: {
    order: 'post',
    handler: (_, { bundle = {} }) =>
      Object.values(bundle).flatMap((file) => {
        if (file.type !== 'chunk' || file.name !== 'start') return [];
        const link = (rel: string, fileName: string): HtmlTagDescriptor => ({
          tag: 'link',
          attrs: { rel, crossorigin: true, href: `./${fileName}` },
          injectTo: 'head',
        });
        const styles = [...(file.viteMetadata?.importedCss ?? [])];
        return [link('modulepreload', file.fileName), ...styles.map((name) => link('stylesheet', name))];
      }),
  },
};

export default defineConfig({
  root: 'src/page',
  base: './',
  publicDir: 'public',
  plugins: [solid(), fetchStartAtOnce],
  css: {
    postcss: {
      plugins: [
        {
          postcssPlugin: 'named-screens',
          AtRule: {
            media(rule) {
              for (const [name, screen] of Object.entries(SCREENS))
                rule.params = rule.params.replace(`(--${name})`, screen);
            },
          },
        },
        {
          postcssPlugin: 'hover-by-mouse',
          /** What a finger has tapped last counts as hovered: on a phone no rule holds for that. */
          Once(root, { AtRule }) {
            root.walkRules(/:hover/, (rule) => {
              const { selector } = rule;
              const wrap = (params: string, selector: string) =>
                new AtRule({ name: 'media', params, nodes: [rule.clone({ selector })] });
              // Other states that the rule is for too, such as the focus, stay.
              if (selector.includes(','))
                rule.before(wrap('(hover: none)', selector.replaceAll(':hover', ':hover:not(*)')));
              rule.replaceWith(wrap('(hover: hover)', selector));
            });
          },
        },
      ],
    },
  },
  build: {
    outDir: '../../dist/page',
    emptyOutDir: true,
    target: 'es2022',
    chunkSizeWarningLimit: 1500,
    // Code that a preload has failed to bring never comes again in Firefox, and in Safari not even with a new page.
    modulePreload: { resolveDependencies: (_, names) => names.filter((name) => name.endsWith('.css')) },
  },
});
