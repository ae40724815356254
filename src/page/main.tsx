/** The connection to the host opens while the rest of the page's code is still read, of which there is a lot. */
import '../bridge/install.ts';
import './ui/tokens.css';
import './ui/base.css';

void import('./start.tsx');
