// What the program does to the elements of a page, each named by its id or name. An answer is a list of one value; an empty
// one says that there is no such element, or more than one, or that it is of another kind.
window.dv = (function () {
  function Element(name, test) {
    var found = document.all.namedItem(name);
    return found && found.nodeType == 1 && (!test || test(found)) ? found : null;
  }
  function Is(tag, types) {
    return function (e) { return e.tagName == tag && (!types || types.indexOf(e.type) >= 0); };
  }
  var isText = Is('INPUT', ['text', 'hidden']), isBox = Is('INPUT', ['checkbox', 'radio']), isList = Is('SELECT');
  // The work's answer, or true when it has none.
  function With(name, test, work) {
    var e = Element(name, test);
    if (!e) return [];
    var answer = work(e);
    return answer === undefined ? [true] : answer === null ? [] : [answer];
  }
  function Option(e, index) {
    var option = e.options[index];
    return option ? [index, option.value, option.textContent] : null;  // "text" would lose blanks
  }
  return {
    // Labels, buttons and tips by their English texts, also those that come later. What is typed or chosen stays.
    translate: function (texts) {
      function Say(text, set) {
        var plain = text.trim();
        if (Object.prototype.hasOwnProperty.call(texts, plain) && texts[plain] != plain)
          set(text.replace(plain, function () { return texts[plain]; }));
      }
      function Visit(node) {
        if (node.nodeType == 3) return Say(node.data, function (text) { node.data = text; });
        if (node.nodeType != 1 || /^(SCRIPT|STYLE|OPTION|TEXTAREA)$/.test(node.tagName)) return;
        if (node.title) Say(node.title, function (text) { node.title = text; });
        if (node.tagName == 'INPUT' && node.type == 'button') Say(node.value, function (text) { node.value = text; });
        Array.prototype.forEach.call(node.childNodes, Visit);
      }
      Visit(document.body);
      new MutationObserver(function (changes) {
        changes.forEach(function (change) {
          if (change.type == 'characterData') Visit(change.target);
          else Array.prototype.forEach.call(change.addedNodes, Visit);
        });
      }).observe(document.body, { childList: true, characterData: true, subtree: true });
    },
    getText: function (n, area) { return With(n, area ? Is('TEXTAREA') : isText, function (e) { return e.value; }); },
    setText: function (n, area, text) { return With(n, area ? Is('TEXTAREA') : isText, function (e) { e.value = text; }); },
    getChecked: function (n) { return With(n, isBox, function (e) { return e.checked; }); },
    setChecked: function (n, on) { return With(n, isBox, function (e) { e.checked = on; }); },
    setIndex: function (n, index) { return With(n, isList, function (e) { e.selectedIndex = index; }); },
    selectBy: function (n, property, text) {
      return With(n, isList, function (e) {
        for (var i = 0; i < e.options.length; ++i)
          if (e.options[i][property].toLowerCase() == text.toLowerCase()) { e.selectedIndex = i; return; }
        return null;
      });
    },
    getSelected: function (n) { return With(n, isList, function (e) { return Option(e, e.selectedIndex) || [-1]; }); },
    getOption: function (n, index) { return With(n, isList, function (e) { return Option(e, index); }); },
    getCount: function (n) { return With(n, isList, function (e) { return e.options.length; }); },
    getOptions: function (n) {
      return With(n, isList, function (e) { return Array.prototype.map.call(e.options, function (o, i) { return Option(e, i); }); });
    },
    addOptions: function (n, options) {
      return With(n, isList, function (e) {
        options.forEach(function (o) {
          var option = new window.Option(o[1], o[0]);
          option.disabled = o[2];
          e.add(option);
        });
      });
    },
    removeOption: function (n, index) {
      return With(n, isList, function (e) {
        if (index == -1) e.length = 0;
        else if (index < e.length) e.remove(index);
        else return null;
      });
    },
    setHtml: function (n, html) { return With(n, null, function (e) { e.innerHTML = html; }); },
    // The lists and the number of each recipient's row: set, number, binding, delivery.
    getRows: function (count) {
      var rows = [];
      for (var n = 0; n < count; ++n)
        rows.push(['fldSetList', 'fldSets', 'fldBindList', 'fldShipList'].map(function (name) {
          var e = document.getElementById(name + n);
          return e ? e.value : '';
        }));
      return [rows];
    },
    copyDown: function (name, from, to, value) {
      for (var n = from; n < to; ++n) {
        var e = document.getElementById(name + n);
        e.value = value;
        if (e.value != value) {  // one that only the row above offers
          e.add(new window.Option(value, value));
          e.value = value;
        }
      }
    },
    // Scripts that came as text don't run by themselves.
    runScripts: function (n) {
      return With(n, null, function (e) {
        e.querySelectorAll('script').forEach(function (written) {
          var script = document.createElement('script');
          for (var i = 0; i < written.attributes.length; ++i)
            if (written.attributes[i].name != 'defer') script.setAttribute(written.attributes[i].name, written.attributes[i].value);
          script.async = false;
          script.text = written.text;
          written.parentNode.replaceChild(script, written);
        });
      });
    },
    focus: function (n) { return With(n, null, function (e) { e.focus(); if (e.select) e.select(); }); },
    setVisible: function (n, on) { return With(n, null, function (e) { e.style.visibility = on ? 'visible' : 'hidden'; }); },
    getAttribute: function (n, attribute) {
      return With(n, null, function (e) {
        var value = attribute in e ? e[attribute] : e.getAttribute(attribute);
        return value === true ? '255' : value === false ? '0' : value == null ? '' : String(value);
      });
    },
    setAttribute: function (n, attribute, text) {
      return With(n, null, function (e) { e.setAttribute(attribute, text); });
    }
  };
})();
true
