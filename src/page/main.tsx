import '../bridge/install.ts';
import './ui/tokens.css';
import './ui/base.css';
import { render } from 'solid-js/web';
import { App } from './shell/App.tsx';
import { installMermaidCheckResponder } from './slides/diagrams/checkResponder.ts';

installMermaidCheckResponder();
render(() => <App />, document.getElementById('root')!);
