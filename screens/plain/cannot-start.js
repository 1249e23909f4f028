/* eslint-disable no-var -- old web views know nothing newer. */
(function () {
  var chrome = /Chrome\/(\d+)/.exec(navigator.userAgent);
  var version = chrome ? Number(chrome[1]) : 0;
  var tooOld = document.getElementById('too-old');
  if (version === 0 || version >= Number(tooOld.getAttribute('data-needs'))) return;
  document.getElementById('found').textContent = String(version);
  tooOld.hidden = false;
  document.getElementById('other').hidden = true;
})();
