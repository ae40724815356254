/** The connection to the host opens while the rest of the page's code is still read, of which there is a lot. */
import '../bridge/install.ts';
import './ui/tokens.css';
import './ui/base.css';

// What stands there already tells that this browser is too old for it.
if (document.querySelector('#root:empty')) void import('./start.tsx');
