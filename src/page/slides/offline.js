/* Runs ahead of a page that a model wrote, and keeps what no policy forbids from reaching the network. */
{
  // Calls between browsers.
  delete window.RTCPeerConnection;
  delete window.webkitRTCPeerConnection;

  // A frame within the frame would have them again. None may stay, nor hide in a shadow tree.
  delete Element.prototype.attachShadow;
  delete Element.prototype.setHTMLUnsafe;
  delete Document.parseHTMLUnsafe;
  Document.prototype.write = Document.prototype.writeln = (...texts) =>
    document.currentScript?.insertAdjacentHTML('beforebegin', texts.join(''));

  // Bound at once, since the page can put something else in the place of all that has a name.
  const remove = Function.prototype.call.bind(Element.prototype.remove);
  const frames = document.getElementsByTagNameNS('*', 'iframe');
  new MutationObserver(() => {
    while (frames[0]) remove(frames[0]);
  }).observe(document, { childList: true, subtree: true });
}
