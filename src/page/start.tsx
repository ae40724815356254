/*
 * Installs the Mermaid check responder, then renders the app into the root element.
 */
import { render } from 'solid-js/web';
import { installMermaidCheckResponder } from './diagrams/checkResponder.ts';
import { App } from './shell/App.tsx';

installMermaidCheckResponder();
render(() => <App />, document.getElementById('root')!);
