// The page's side of the form: it tells the program what happens by going to "event:NAME:ARGUMENT:…".
// The accounting script of a site uses these functions, too.

var g_isAcctInitialized = false;

// What such scripts know from older browsers.
window.navigate = function (address) { location.href = address; };
window.execScript = function (text) { window.eval(text); };
EventTarget.prototype.attachEvent = function (name, handler) { this.addEventListener(name.substring(2), handler); };

// There, the attribute is what the field holds now, in both directions.
[HTMLInputElement, HTMLSelectElement, HTMLTextAreaElement].forEach(function (kind) {
  kind.prototype.getAttribute = function (name) {
    return name.toLowerCase() == 'value' ? this.value : Element.prototype.getAttribute.call(this, name);
  };
  kind.prototype.setAttribute = function (name, text) {
    Element.prototype.setAttribute.call(this, name, text);
    if (name.toLowerCase() == 'value') this.value = text;
  };
});

function ActionEvent(param) {
  if (g_isAcctInitialized && (param == 'SAVEWORKORDER' || param == 'SUBMIT' || param == 'PRINTWORKORDER')) {
    if (ValidateInput() == false) return;
    GetSelectedAccountingValues();
  }
  location.href = 'event:' + param;
}

function ActionEventEx(type, param) { location.href = 'event:' + type + ':' + param; }

// An argument may hold a ":" itself.
function Pieces() { return Array.prototype.map.call(arguments, encodeURIComponent).join(':'); }

function Chosen(list) {
  var option = list.options[list.selectedIndex];
  return {index: list.selectedIndex, value: option && option.getAttribute('value') || '', text: option ? option.textContent : ''};
}

function ActionEventSelEx(row, obj, evt) {
  var chosen = Chosen(obj);
  location.href = 'event:' + evt + ':' + Pieces(row, chosen.index, chosen.value, chosen.text);
}

function ActionEventTextChange(row, obj, evt) {
  var text = obj.value;
  location.href = 'event:' + evt + ':' + Pieces(row, text ? row : -1, text, text);
}

// The value of a destination is two arguments.
function ActionEventSelChange(obj, evtname) {
  var chosen = Chosen(obj);
  location.href = 'event:' + evtname + ':' + chosen.index + ':' + Pieces.apply(null, chosen.value.split(':')) + ':' + Pieces(chosen.text);
}

function ActionEventDelete(obj, evtname) {
  if (window.event && window.event.keyCode == 46) ActionEventSelChange(obj, evtname);
}

// The arrow keys choose at each step: on the way to the queues below, they must not ask for a file.
function PassBrowsing(list) {
  var browse = list.querySelector('option[value^="-6:"]');
  if (!browse || browse == list.lastElementChild || !/^Arrow/.test(window.event.key) || window.event.altKey) return;
  browse.disabled = true;
  setTimeout(function () { browse.disabled = false; });
}

function StatusText(msg) { window.status = msg; }

function Dirty() {
  document.getElementById('docDirty').value = 'true';
  document.getElementById('fldSaved').textContent = '';
}

function Initialize() {
  document.getElementById('fldUserList').focus();
  document.addEventListener('input', Dirty);  // a text is entered before its field tells of a change
  if (location.hash != '#queueacct') return;
  // Asked before every job: typed and sent.
  document.addEventListener('keypress', function (event) {
    if (event.key != 'Enter' || event.target.type != 'text') return;
    event.target.blur();  // its text counts from now on
    ActionEvent('SUBMIT');
  });
}

function ShowHideDistr(idx) {
  ShowPane(document.getElementById('content'), idx == 0);
  ShowPane(document.getElementById('filelisting'), idx == 1);
  document.getElementById('tabRecipients').className = idx == 0 ? 'tab on' : 'tab';
  document.getElementById('tabDocuments').className = idx == 1 ? 'tab on' : 'tab';
}

function ShowPane(paneObj, bshow) { paneObj.style.display = bshow ? 'block' : 'none'; }

function InitializeAlternateAcctDropDown(pddn, rddn) {
  function Field(label, id, isList) {
    return '<div class="field"><label for="' + id + '">' + label + '</label>' +
      (isList ? '<select id="' + id + '" onchange="Dirty()"></select>'
              : '<input type="text" size="25" id="' + id + '" onchange="Dirty()">') + '</div>';
  }
  document.getElementById('dlgAccountingPlaceHolder').innerHTML =
    Field('Project:', 'fldProject', pddn == 1) +
    '<div class="field"><label></label><span class="check"><input type="checkbox" id="fldBilling" value="1" onchange="Dirty()">' +
    '<label for="fldBilling">Reimbursable</label></span></div>' +
    Field('Reason:', 'fldBillingReason', rddn == 1);
}

// A received order is not changed here. What the site asks of its own orders must not keep it from being printed.
function LookOnly() {
  g_isAcctInitialized = false;
  document.body.className = 'received';
  document.querySelectorAll('input[type=text], input[type=checkbox], select, textarea').forEach(function (e) { e.disabled = true; });
}
